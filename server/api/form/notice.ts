/*
 * Sends a text to people who have filled in a form, and shows it again later. `create` narrows the
 * requested ids with one query, stores the remaining ones together with the text in a single row,
 * and then notifies these people with a link to that row. `getInfo` reads the row behind `reader`,
 * which decides by the stored ids first and by the form's rights second.
 */
import { and, eq, inArray } from 'drizzle-orm'
import * as v from 'valibot'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { stricterGuard, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { notify, requireNotices } from '../../external/notices'
import { formManager, rightsOn } from '../../domain/form/records'
import { isInTeam } from '../../domain/members'
import { customForm, formNotice, formRecord } from '../../tables/form'
import { teamMember } from '../../tables/teams'

/** Notifies the chosen people, if they are members who have filled in this form. */
export const create = command(
  formManager,
  {
    // Keeps the text exactly as typed: `fields.requiredText` would remove blanks at both ends.
    detail: v.pipe(v.string('请输入通知内容'), v.nonEmpty('请输入通知内容'), v.maxLength(1000, '通知不能超过1000个字')),
    userList: fields.ids,
  },
  async ({ db, record: { formId, teamId }, member }, { detail, userList }) => {
    requireNotices()
    const creators = db
      .select({ userId: formRecord.creatorUserId })
      .from(formRecord)
      .where(eq(formRecord.formId, formId))
    // Ids that fail a condition are dropped without a message: of 1, 2 and 3, with only 2
    // matching, just 2 is stored and notified. `creators` runs as a subquery, so several records
    // by one person don't repeat that person.
    const people = await db
      .select({ userId: teamMember.userId })
      .from(teamMember)
      .where(and(isInTeam(teamId), inArray(teamMember.userId, userList), inArray(teamMember.userId, creators)))
    if (!people.length) refuse('暂无可通知的人员')
    const userIds = people.map(({ userId }) => userId)
    const [notice] = await db
      .insert(formNotice)
      .values({ teamId, formId, detail, userIds, senderId: member.userId })
      .returning()
    const { noticeId } = notice!
    const page = `/form/notice/info?noticeId=${noticeId}&teamId=${teamId}`
    // Has to follow the insert, because `page` contains the `noticeId` that the insert returns.
    await notify(db, userIds, { text: detail, page })
    return saved({ noticeId }, '发送成功')
  },
)

const reader = stricterGuard(
  recordGuard(formNotice, 'noticeId'),
  'manager of the form or recipient',
  async ({ record, member }, db) => {
    const { userId } = member
    // The stored ids settle this without a look at the form, so a sender who no longer manages it
    // still passes.
    if (record.senderId === userId || record.userIds.includes(userId)) return true
    const [form] = await db.select().from(customForm).where(eq(customForm.formId, record.formId))
    return !!form && rightsOn(form, { userId, member }).manages
  },
)

export const getInfo = query(reader, {}, async ({ db, record: { noticeId, teamId, detail, userIds, sentAt } }) => {
  // Names are read from the team's member rows at each call, not stored with the notice. A
  // recipient without such a row is missing from the list.
  const userList = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, userIds)))
  return { noticeId, teamId, detail, sentAt, userList }
})
