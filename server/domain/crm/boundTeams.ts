import { and, eq, sql } from 'drizzle-orm'
import { products } from '../../../products'
import type { ProductId } from '../../../products/types'
import type { Call } from '../../calls/call'
import { saved } from '../../calls/endpoint'
import { countPasswordTry } from '../../calls/passwordTries'
import type { InDatabase } from '../../calls/queues'
import type { Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import type { Database } from '../../database'
import { account } from '../../tables/people'
import { team as teams } from '../../tables/teams'
import { sendSmsCode, tryCode } from '../mobileProof'
import { changeSettings } from '../teamRecord'

/**
 * Finds the team that the caller wants to link to their CRM team, by its id and its administrator's phone number. The
 * error message doesn't say which of the two is wrong: otherwise, people could guess ids.
 */
async function findOther(db: Database, userId: string, { projectId, teamId, mobile }: Other) {
  const [other] = await db
    .select({ teamId: teams.teamId })
    .from(teams)
    .innerJoin(account, eq(account.userId, teams.adminId))
    .where(
      and(
        eq(teams.teamId, teamId),
        eq(teams.projectId, projectId),
        eq(teams.ifValue, 'Y'),
        eq(account.mobile, mobile),
        isWithinDemoLimits(sql`${userId}`, teams.adminId),
      ),
    )
  return other ?? refuse('团队ID或团队管理员的手机号不正确')
}

interface Other {
  projectId: ProductId
  teamId: string
  mobile: string
}
const purposeOf = ({ teamId }: Other) => `bind ${teamId}`

/**
 * Sends a code by text message to the administrator of another team. If they agree to link their team to the caller's
 * CRM team, they tell the caller this code.
 */
export async function sendBindingCode(inDatabase: InDatabase, call: Call, other: Other) {
  // Correct numbers count, too: otherwise, people could reset the count with the number of a team of their own.
  await inDatabase((db) => countPasswordTry(db, `binding by ${call.userId}`))
  await inDatabase((db) => findOther(db, call.userId!, other))
  // The message names the team by its id: the name could contain a link to a fraudulent page.
  const textWith = (code: string) =>
    `您的${products[other.projectId]!.projectName}团队（团队ID：${other.teamId}）将与一个CRM团队绑定，验证码是${code}，5分钟内有效。如不同意，请勿告诉他人。`
  return sendSmsCode(inDatabase, call, other.mobile, textWith, purposeOf(other))
}

/** Saves the other team's id in `setting` if the code proves that its administrator agrees. */
export async function bindOtherTeam(
  inDatabase: InDatabase,
  { userId }: Call,
  team: Team,
  { code, setting, ...other }: Other & { code: string; setting: 'jxcTeamId' | 'workreptTeamId' },
) {
  const isRight = await inDatabase(async (db) => {
    const isRight = await tryCode(db, userId!, other.mobile, code, purposeOf(other))
    if (!isRight) return false
    // Called only with the right code: its refusal tells whether the phone number is the administrator's.
    const { teamId } = await findOther(db, userId!, other)
    await changeSettings(db, team, { [setting]: teamId })
    return true
  })
  // Refused only after the transaction: within it, a refusal would undo the counting of tries.
  if (!isRight) refuse('验证码不正确或已过期', 'code')
  return saved(null, '绑定成功')
}
