/*
 * Binds a CRM team to a work report team and ends that link. `sendSmsForBind` sends a code for a
 * team and mobile number, and `updateWorkrept` hands both, with that code, to `bindOtherTeam`.
 */
import { outsideTransaction, overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, signedIn } from '../../calls/guards'
import { bindOtherTeam, sendBindingCode } from '../../domain/crm/boundTeams'
import { changeSettings } from '../../domain/teamRecord'

const other = { workreptTeamId: fields.chosenId('请输入团队ID'), mobile: fields.mobile }

/**
 * Needs only a session, while using the code to bind takes an administrator.
 */
export const sendSmsForBind = outsideTransaction(
  signedIn,
  other,
  ({ inDatabase, call }, { workreptTeamId: teamId, mobile }) =>
    sendBindingCode(inDatabase, call, { projectId: 'workrept', teamId, mobile }),
)

export const updateWorkrept = outsideTransaction(
  administrator,
  { ...other, code: fields.requiredText('验证码', 10) },
  ({ inDatabase, call, team }, { workreptTeamId: teamId, mobile, code }) =>
    bindOtherTeam(inDatabase, call, team, { setting: 'workreptTeamId', projectId: 'workrept', teamId, mobile, code }),
)

export const setUnBind = overwrite(administrator, {}, async ({ db, team }) => {
  // An empty text stands for no bound team.
  await changeSettings(db, team, { workreptTeamId: '' })
  return saved(null, '解绑成功')
})
