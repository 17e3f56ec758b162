/*
 * Lets approvers list the applications that involve them and allow or reject one. Both decisions
 * are the same command with a different fixed `act`: the guard admits the approver, `decide`
 * records the answer, and the notice follows.
 */
import { decisions, type Decision } from '../../../rules/flow'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard } from '../../calls/guards'
import { applicationFilterFields, listAttendanceApplications } from '../../domain/attend/applications'
import { notifyOfAttendanceApplication } from '../../domain/attend/notices'
import { decide } from '../../domain/flow/steps'
import { flowGuards, isFlowParticipant } from '../../domain/flow/reading'
import { attendBuka } from '../../tables/attend'

export const getMyList = query(anyMember, applicationFilterFields, ({ db, team, member: { userId } }, filter) =>
  listAttendanceApplications(db, team, userId, filter, isFlowParticipant.approver(attendBuka.bukaId, userId)),
)

const { approver } = flowGuards(recordGuard(attendBuka, 'bukaId'), ({ bukaId }) => bukaId)

const decision = (act: Decision) =>
  command(
    approver,
    /** `stepId` is the step that the page shows. It keeps a second tap from deciding the same approver's next step. */
    { stepId: fields.optionalId, signFileId: fields.text('签名'), remark: fields.text('审批理由', 100) },
    async ({ db, record, ...membership }, { bukaId, ...answer }) => {
      // `bukaId` is taken out of the body so that `answer` holds just the step, signature and
      // remark. The notice must come after this call, when the flow has its new state.
      await decide(db, membership, record.bukaId, act, answer)
      await notifyOfAttendanceApplication(db, membership, record.bukaId)
      return saved(null, `已${decisions[act]}`)
    },
  )
/**
 * The path decides the outcome; the request body has no field for it.
 */
export const approve = decision('allow')
export const reject = decision('reject')
