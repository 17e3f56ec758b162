import { and, eq } from 'drizzle-orm'
import type { Decision } from '../../rules/flow'
import { findMembership, type Membership } from '../calls/guards'
import type { Database } from '../database'
import { fieldsOf, peopleFor } from '../subjects/appr/approvals'
import { decide, forwardStep, planFlow, recallFlow } from '../subjects/flow/steps'
import { apprApply, apprForm } from '../tables/appr'
import { backdate } from './backdate'
import type { SamplePeople, SamplePerson } from './people'

interface SampleApplication {
  who: SamplePerson
  formName: string
  daysAgo: number
  subject: string
  /** By the names of the fields. */
  main: Record<string, string>
  rows?: Record<string, string>[]
  isDraft?: true
  /** What became of it, step by step. */
  steps?: { who: SamplePerson; act: Decision | 'recall' | { forwardTo: SamplePerson }; remark?: string }[]
}

/** Applications that went the way that all go, past the people whom their forms name. */
export async function addSampleApplications(
  db: Database,
  teamId: string,
  people: SamplePeople,
  applications: readonly SampleApplication[],
) {
  const memberOf = async (who: SamplePerson) => (await findMembership(db, teamId, people[who])) as Membership
  for (const { who, formName, daysAgo, subject, main, rows = [], steps = [], isDraft } of applications) {
    const isNamed = and(eq(apprForm.teamId, teamId), eq(apprForm.formName, formName))
    const [form] = await db.select().from(apprForm).where(isNamed)
    const { formId, versionId } = form!
    const { mainList, itemList } = await fieldsOf(db, versionId)
    const byId = (fields: typeof mainList, values: Record<string, string>) =>
      Object.fromEntries(fields.map(({ fieldId, fieldName }) => [fieldId, values[fieldName] ?? '']))
    const [application] = await db
      .insert(apprApply)
      .values({
        ...{ teamId, formId, versionId, subject },
        main: byId(mainList, main),
        items: rows.map((row) => byId(itemList, row)),
      })
      .returning()
    const { applyId } = application!
    const applicant = await memberOf(who)
    const { approvers, ccerIds } = await peopleFor(db, applicant.member, form!, application!.main)
    await planFlow(db, applicant, applyId, { approvers, copyTo: ccerIds }, isDraft)
    for (const { who, act, remark = '' } of steps) {
      const membership = await memberOf(who)
      if (act === 'recall') await recallFlow(db, membership, applyId)
      else if (typeof act === 'string') await decide(db, membership, applyId, act, { remark })
      else await forwardStep(db, membership, applyId, { remark, forwardUserId: people[act.forwardTo] })
    }
    await backdate(db, applyId, daysAgo)
  }
}
