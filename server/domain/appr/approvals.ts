import { and, asc, eq, getTableColumns, gt, inArray } from 'drizzle-orm'
import {
  findApproversAndCcers,
  withFormChanges,
  startValues,
  type ApprovalField,
  type ApproversAndCcers,
  type StepApprover,
} from '../../../rules/appr'
import { today } from '../../../rules/dates'
import type { Member, Team } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { isInTeam } from '../members'
import { apprForm, apprFormVersion } from '../../tables/appr'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'

type FormFields = Record<'mainList' | 'itemList', ApprovalField[]>
export type ApprovalForm = typeof apprForm.$inferSelect & FormFields

/** Finds a form with its current fields, even if the form has been deleted. */
export async function findForm(db: Database, { teamId, formId }: Pick<ApprovalForm, 'teamId' | 'formId'>) {
  const { mainList, itemList } = apprFormVersion
  const [form] = await db
    .select({ ...getTableColumns(apprForm), mainList, itemList })
    .from(apprForm)
    .innerJoin(apprFormVersion, eq(apprFormVersion.versionId, apprForm.versionId))
    .where(and(eq(apprForm.teamId, teamId), eq(apprForm.formId, formId)))
  return form ?? refuseGone()
}

async function fieldsOfVersion(db: Database, versionId: string) {
  const [version] = await db.select().from(apprFormVersion).where(eq(apprFormVersion.versionId, versionId))
  return { mainList: version?.mainList ?? [], itemList: version?.itemList ?? [] }
}

/**
 * The fields of an application: those that its form had when the application was begun, and later ones for which it has
 * values.
 */
export async function fieldsOfApplication(
  db: Database,
  { versionId, optionVersionId, main, items }: FormVersionIds & ApplicationValues,
) {
  const begun = await fieldsOfVersion(db, versionId)
  if (!optionVersionId || optionVersionId === versionId) return begun
  const newer = await fieldsOfVersion(db, optionVersionId)
  return {
    mainList: withFormChanges(begun.mainList, newer.mainList, ({ fieldId }) => fieldId in main),
    itemList: withFormChanges(begun.itemList, newer.itemList, ({ fieldId }) => items.some((row) => fieldId in row)),
  }
}
export interface FormVersionIds {
  versionId: string
  optionVersionId?: string | null
}

type Values = Readonly<Record<string, string>>
export interface ApplicationValues {
  main: Values
  items: readonly Values[]
}

/**
 * Renamed options of a form, the earliest renaming first: all, or only those renamed after version `since` of the form.
 */
export async function optionsRenamedSince(db: Database, { teamId, formId }: ApprovalForm, since = '0') {
  const { versionId, renamedOptions } = apprFormVersion
  const isOfForm = and(eq(apprFormVersion.teamId, teamId), eq(apprFormVersion.formId, formId))
  const later = await db
    .select({ renamedOptions })
    .from(apprFormVersion)
    .where(and(isOfForm, gt(versionId, since)))
    .orderBy(asc(versionId))
  return later.flatMap(({ renamedOptions }) => renamedOptions)
}

type FormValues = Omit<typeof apprForm.$inferInsert, 'versionId'>

export async function addForm(db: Database, { mainList, itemList, ...values }: FormValues & FormFields) {
  const [added] = await db
    .insert(apprForm)
    .values({ ...values, versionId: '0' })
    .returning()
  const { teamId, formId } = added!
  await saveVersion(db, { teamId, formId, mainList, itemList })
  return formId
}

/**
 * Saves the form's new fields as another version, and makes it the current one. Earlier applications keep the fields
 * with which they were begun.
 */
export async function saveVersion(db: Database, version: typeof apprFormVersion.$inferInsert) {
  const [kept] = await db.insert(apprFormVersion).values(version).returning()
  await db.update(apprForm).set({ versionId: kept!.versionId }).where(eq(apprForm.formId, version.formId))
}

/**
 * Chooses approvers and recipients of copies by the form's rules and the values typed so far. Options among these
 * values must have their current names.
 */
export async function peopleByRules(
  db: Database,
  applicant: Member,
  form: ApprovalForm,
  typed: Values,
): Promise<ApproversAndCcers> {
  const { approvers, ccerIds } = findApproversAndCcers(form, applicant.userId, {
    ...startValues(form.mainList, today()),
    ...typed,
  })
  const supervisorId = await findSupervisor(db, applicant)
  const actualUserId = (userId: string) => (userId === '0' && supervisorId) || userId
  return {
    approvers: approvers.map((approver) => ({ ...approver, userId: actualUserId(approver.userId) })),
    // "0" stands for the applicant's supervisor. If there is none, the copy is left out. But the approval step stays,
    // so that the application can't be handed in until the applicant has a supervisor.
    ccerIds: ccerIds.map(actualUserId).filter((userId) => userId !== '0'),
  }
}

async function findSupervisor(db: Database, { teamId, supervisorUserId }: Member) {
  if (!supervisorUserId) return
  const isActive = and(isInTeam(teamId), eq(teamMember.userId, supervisorUserId))
  return (await db.$count(teamMember, isActive)) ? supervisorUserId : undefined
}

/** Gives each approver the name of their step. Requests send these names as one text, joined by commas. */
export function withStepNames(approverIds: readonly string[], stepNames: string): StepApprover[] {
  const names = stepNames.split(',')
  return approverIds.map((userId, index) => ({ userId, stepName: names[index]?.trim() || '审批人' }))
}

/**
 * Returns a function that finds current and former members by id. Any other id, such as "0", stands for the applicant's
 * supervisor.
 */
export async function personFinder(db: Database, { teamId }: Team, userIds: readonly string[]) {
  const people = userIds.length
    ? await db
        .select({ userId: teamMember.userId, userName: teamMember.userName, avatarUrl: account.smallAvatarUrl })
        .from(teamMember)
        .innerJoin(account, eq(account.userId, teamMember.userId))
        .where(and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, [...userIds])))
    : []
  return (userId: string) =>
    people.find((person) => person.userId === userId) ?? { userId, userName: '上级主管', avatarUrl: '' }
}

/**
 * Name of the list that holds a team's groups of forms; see domain/dictionary.ts. Forms store their group's name, not
 * its id.
 */
export const formGroupListName = 'appr/formgroup'
