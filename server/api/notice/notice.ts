/*
 * Lists, shows, creates, edits, pins and deletes a team's notices. Reading goes through a guard
 * that also admits people outside the team who have the link, while changes need a supervisor.
 * Creating and editing share the same fields and the same order of steps: check the linked form
 * and the readers, write the row, then deal with its files and pictures. Opening a notice also
 * writes, because it records the caller's reading, and that record is what the lists of readers
 * are made from.
 */
import { and, desc, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { commentsOn, commentPaging, removeReactions } from '../../domain/comments'
import { command, deleted, type Guard, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { replaceFiles, restoreDeletedPictures, fileList, withFiles } from '../../domain/files'
import { anyMember, isSupervisor, anyoneWithLinkTo, recordGuard, supervisor } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { requirePastOrPresentMembers } from '../../domain/flow/steps'
import { isThisMember, selectMembers } from '../../domain/members'
import { recordReading, noticeRecipients } from '../../domain/notice/readers'
import { customForm } from '../../tables/form'
import { notice, noticeReading } from '../../tables/notice'
import { teamMember } from '../../tables/teams'
import { contains } from '../../database/sqlText'

/**
 * The columns of the list, which leaves out the detail. An input of the same name hides the column
 * inside a handler, which is why getList renames its noticeType to wantedType.
 */
const { noticeId, subject, noticeType, ifTop, createDate } = notice

/** The team's notices: pinned ones first, then the newest. */
export const getList = query(
  anyMember,
  { keyword: fields.text('主题'), noticeType: fields.text('通知分类'), ...fields.paging },
  async ({ db, team }, { keyword, noticeType: wantedType, page, rows }) => {
    // 'Y' sorts after 'N', so descending order puts pinned notices first. noticeId gives notices
    // with the same createDate a fixed order, without which one could appear on two pages. Page 3
    // with 20 rows skips 40. An empty category doesn't filter.
    const list = await db
      .select({ noticeId, subject, noticeType, ifTop, createDate })
      .from(notice)
      .where(
        and(
          eq(notice.teamId, team.teamId),
          contains(keyword, subject),
          wantedType ? eq(noticeType, wantedType) : undefined,
        ),
      )
      .orderBy(desc(ifTop), desc(createDate), desc(noticeId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list }
  },
)

const linked = anyoneWithLinkTo(notice, 'noticeId')
/** Doesn't lock the notice, unlike the guards of other commands: a whole team may open it at once. */
const reader = {
  ...linked,
  neverReplaysReply: true,
  async admit(db, call, body) {
    // The call is copied, so only the link guard sees it without emptyUpdates. The record goes on
    // under the name opened.
    const { record: opened, ...visitor } = await linked.admit(db, { ...call, emptyUpdates: undefined }, body)
    return { opened, ...visitor }
  },
} satisfies Guard<typeof linked.fields, unknown>

/** Marks the notice as read by the caller. Only supervisors see who else has read it. */
export const getInfo = command(reader, commentPaging, async ({ db, opened, team, member }, { beforeReplyId }) => {
  // Keeps these three out of the reply as stored: the creator is shown by name, and the form's id
  // only if the form is still found.
  const { readerIds, creatorId, linkFormId, ...shown } = opened
  // People with the link who were never in the team have no member, and former members have
  // another ifValue; neither leaves a reading.
  const isMember = member?.ifValue === 'Y'
  // Must come before the readers are fetched, so that a supervisor who opens the notice finds
  // their own reading in the reply.
  if (isMember) await recordReading(db, opened, member.userId)
  const readers = isMember && isSupervisor({ team, member }) ? await noticeRecipients(db, opened) : []
  const [whole] = await withFiles(db, [shown], 'noticeId')
  const [creator] = await selectMembers(db).where(isThisMember(team.teamId, creatorId))
  const [form] = linkFormId ? await db.select().from(customForm).where(eq(customForm.formId, linkFormId)) : []
  // For callers other than supervisors, readers is empty, and so are the three lists. If no
  // readers were chosen, needReadUserList stays empty, while the other two still divide the
  // recipients by whether they have a readAt. Former members are filtered out of needReadUserList
  // only.
  return {
    ...whole!,
    replyList: await commentsOn(db, [shown.noticeId], beforeReplyId),
    editDate: shown.editDate ?? shown.createDate,
    creatorName: creator?.userName ?? '',
    linkFormId: form?.formId ?? '',
    linkFormTeamId: form?.teamId ?? '',
    linkFormName: form?.formName ?? '',
    needReadUserList: readerIds.length ? readers.filter(({ ifValue }) => ifValue === 'Y') : [],
    readUserList: readers.filter(({ readAt }) => readAt),
    noReadUserList: readers.filter(({ readAt }) => !readAt),
  }
})

/**
 * An update that leaves out needReadUserList clears the chosen readers, since the default [] is
 * written to the row.
 */
const content = {
  subject: fields.requiredText('主题', 200),
  noticeType: fields.text('通知分类'),
  detail: fields.richText('通知内容'),
  needReadUserList: v.optional(v.array(v.object({ userId: fields.id }), '应阅成员不正确'), []),
  linkFormId: fields.optionalId,
  fileList,
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>

/**
 * Turns the checked input into columns: [{ userId: '5' }, { userId: '7' }] becomes readerIds ['5',
 * '7']. Files are taken out because replaceFiles stores them. Drizzle skips undefined values in an
 * update, so it takes null to remove an earlier link.
 */
const asRow = ({ needReadUserList, linkFormId, fileList: _, ...written }: Content) => ({
  ...written,
  linkFormId: linkFormId ?? null,
  readerIds: needReadUserList.map(({ userId }) => userId),
})

/** Refuses a form that belongs to none of the person's teams. */
async function requireForm(db: Database, formId: string, userId: string) {
  // The team meant here is the form's, which may differ from the notice's. A missing form and a
  // form of a team the person has left find no row either, and get the same refusal.
  const isOwn = and(eq(customForm.formId, formId), eq(teamMember.userId, userId), eq(teamMember.ifValue, 'Y'))
  const [found] = await db
    .select({ formId: customForm.formId })
    .from(customForm)
    .innerJoin(teamMember, eq(teamMember.teamId, customForm.teamId))
    .where(isOwn)
  if (!found) refuse('所选今日不存在或已被删除，请重新选择', 'linkFormId')
}

const requireReaders = (db: Database, teamId: string, { needReadUserList }: Content) =>
  requirePastOrPresentMembers(
    db,
    teamId,
    needReadUserList.map(({ userId }) => userId),
  )

export const create = command(supervisor, content, async ({ db, team: { teamId }, member }, body) => {
  if (body.linkFormId) await requireForm(db, body.linkFormId, member.userId)
  await requireReaders(db, teamId, body)
  // Both checks come before this insert; the files and the reading after it need the generated
  // noticeId.
  const [created] = await db
    .insert(notice)
    .values({ teamId, creatorId: member.userId, ...asRow(body) })
    .returning()
  await replaceFiles(db, teamId, created!.noticeId, body.fileList)
  await restoreDeletedPictures(db, teamId, body.detail)
  // Counts the author as a reader: otherwise they would be reminded to read their own notice.
  await recordReading(db, created!, member.userId)
  return saved({ noticeId: created!.noticeId })
})

/**
 * The handlers take the team from the record that this guard loads, not from the request.
 */
const managed = recordGuard(notice, 'noticeId', supervisor)

export const update = overwrite(managed, content, async ({ db, record, member }, body) => {
  const { linkFormId } = body
  // Checks the linked form only if it is a new one: a colleague may have linked a form of a team that this person isn't
  // in.
  if (linkFormId && linkFormId !== record.linkFormId) await requireForm(db, linkFormId, member.userId)
  await requireReaders(db, record.teamId, body)
  // createDate stays as it was, so an edited notice keeps its place in the list.
  await db
    .update(notice)
    .set({ ...asRow(body), editDate: sql`localtimestamp` })
    .where(eq(noticeId, record.noticeId))
  await replaceFiles(db, record.teamId, record.noticeId, body.fileList)
  await restoreDeletedPictures(db, record.teamId, body.detail)
  return saved()
})

export const setIfTop = overwrite(managed, { ifTop: fields.yesNo }, async ({ db, record }, { ifTop }) => {
  // Leaves editDate alone: pinning doesn't count as an edit.
  await db.update(notice).set({ ifTop }).where(eq(noticeId, record.noticeId))
  return saved(null, ifTop === 'Y' ? '已置顶' : '已取消置顶')
})

/**
 * The notice's own row goes last, after the files, reactions and readings that are found by its
 * id.
 */
const remove = command(managed, {}, async ({ db, record }) => {
  await replaceFiles(db, record.teamId, record.noticeId, [])
  await removeReactions(db, record.noticeId)
  await db.delete(noticeReading).where(eq(noticeReading.noticeId, record.noticeId))
  await db.delete(notice).where(eq(noticeId, record.noticeId))
  return deleted()
})
/**
 * delete is a reserved word and can't name a constant, so the command gets this name only on
 * export.
 */
export { remove as delete }
