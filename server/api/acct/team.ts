import { command, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { permit } from '../../calls/guards'
import { changeSettings } from '../../domain/teamRecord'

/** Creates an endpoint that sets whether voucher lines can be assigned to projects, to departments or to clerks. */
const settingSwitch = <Flag extends string>(flag: Flag) =>
  command(
    permit('assit_admin'),
    { [flag]: fields.yesNo } as Record<Flag, typeof fields.yesNo>,
    async ({ db, team }, body) => {
      await changeSettings(db, team, { [flag]: (body as unknown as Record<Flag, string>)[flag] })
      return saved()
    },
  )
export const updateIfEnableProject = settingSwitch('ifEnableProject')
export const updateIfEnableDept = settingSwitch('ifEnableDept')
export const updateIfEnableClerk = settingSwitch('ifEnableClerk')
