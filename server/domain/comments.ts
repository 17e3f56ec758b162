import { and, asc, eq, getTableColumns, inArray, isNull, lt, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import * as v from 'valibot'
import { saved } from '../calls/endpoint'
import * as fields from '../calls/fields'
import type { Member } from '../calls/guards'
import { refuse } from '../calls/refusal'
import type { Database } from '../database'
import type { FoundDocument } from './documents'
import { requireFiles } from './files'
import { createGroupFinder } from '../createGroupFinder'
import { notify } from '../external/notices'
import { fileAddress } from '../external/storage'
import { comment, like } from '../tables/comments'
import { account } from '../tables/people'
import { teamMember } from '../tables/teams'

/** How many comments on a document one call returns. */
const maxComments = 100
/**
 * Limit for the comments in one reply: enough for `maxComments` comments of the greatest length, with their other
 * fields.
 */
export const maxReturnedCommentBytes = maxComments * 16_000
/** Size of a comment in bytes: its text, and about 1000 for its other fields. */
export const commentBytes = (detail: SQLWrapper) => sql`octet_length(${detail}) + 1000`
/** How many comments the database reads at most to find the newest ones for a list of documents. */
const maxLookedAt = 20_000

/** For endpoints that return the comments on one document: `beforeReplyId` asks for those older than this comment. */
export const commentPaging = { beforeReplyId: fields.optionalId }

/** SQL for a comment's text, shortened to 200 characters once `maxReturnedCommentBytes` are used up (`isFull`). */
export const shortenedIf = (isFull: SQL, detail: SQLWrapper) =>
  sql<string>`case when ${isFull} and length(${detail}) > 200 then left(${detail}, 200) || '…' else ${detail} end`

/**
 * The newest comments on each of these documents, oldest first. All documents together get at most
 * `maxReturnedCommentBytes` of comments. Once these are used up, a document still shows its newest comment, shortened.
 */
export async function commentsOn(db: Database, docIds: readonly string[], beforeReplyId?: string) {
  if (!docIds.length) return []
  const found = await db
    .select({
      comment: { ...getTableColumns(comment), detail: shortenedIf(sql`newest.is_beyond`, comment.detail) },
      hasOlder: sql<boolean>`newest.has_older`,
      userName: teamMember.userName,
      accountName: account.userName,
      avatarUrl: account.smallAvatarUrl,
    })
    .from(comment)
    .innerJoin(newestOn(docIds, beforeReplyId), sql`newest.reply_id = ${comment.replyId}`)
    .innerJoin(account, eq(account.userId, comment.userId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, comment.teamId), eq(teamMember.userId, comment.userId)))
    .orderBy(asc(comment.replyId))
  return found.map(({ comment: { userId, fileId, teamId, ...written }, hasOlder, avatarUrl, ...names }) => {
    const userName = names.userName ?? names.accountName
    return {
      ...written,
      hasOlder,
      fileUrl: fileId && fileAddress(teamId, fileId),
      // Repeats the author's id and name under several names, because each product's pages read different ones.
      replyUserId: userId,
      replyUserName: userName,
      replyerId: userId,
      replyerName: userName,
      replyerAvatarUrl: avatarUrl,
      replierId: userId,
      userName,
    }
  })
}

/**
 * Chooses the comments without reading their texts. Every document gets its newest comment before any gets a second,
 * until `maxReturnedCommentBytes` are used up.
 */
function newestOn(docIds: readonly string[], beforeReplyId?: string) {
  const maxOfEach = Math.min(maxComments, Math.ceil(maxLookedAt / docIds.length))
  return sql`(
    select reply_id, has_older, bytes > ${maxReturnedCommentBytes} as is_beyond from (
      select reply_id, rank, rank < count(*) over (partition by doc_id) as has_older,
        sum(bytes) over (order by rank, reply_id desc) as bytes
      from unnest(${sql.param(docIds)}::bigint[]) document(doc_id) cross join lateral (
        select ${comment.replyId}, ${commentBytes(comment.detail)} as bytes,
          row_number() over (order by ${comment.replyId} desc) as rank
        from ${comment}
        where ${and(sql`${comment.docId} = document.doc_id`, beforeReplyId ? lt(comment.replyId, beforeReplyId) : undefined)}
        order by ${comment.replyId} desc limit ${maxOfEach + 1}
      ) of_document
    ) found
    where rank <= ${maxOfEach} and (rank = 1 or bytes <= ${maxReturnedCommentBytes})
  ) newest`
}

export type CommentRecord = Awaited<ReturnType<typeof commentsOn>>[number]

/** Adds to each document its newest comments, as `replyList`, with one query for all documents. */
export async function withComments<Key extends string, Row extends Record<Key, string>>(
  db: Database,
  rows: readonly Row[],
  key: Key,
) {
  const comments = await commentsOn(
    db,
    rows.map((row) => row[key]),
  )
  const commentsOf = createGroupFinder(comments, 'docId')
  return rows.map((row) => ({ ...row, replyList: commentsOf(row[key]) }))
}

/** Adds to each document who likes it, and whether this user does, with one query for all documents. */
export async function withLikes<Key extends string, Row extends Record<Key, string>>(
  db: Database,
  rows: readonly Row[],
  key: Key,
  userId: string,
) {
  const docIds = rows.map((row) => row[key])
  const likes = docIds.length
    ? await db
        .select({ docId: like.docId, userId: like.userId, userName: teamMember.userName })
        .from(like)
        .innerJoin(teamMember, and(eq(teamMember.teamId, like.teamId), eq(teamMember.userId, like.userId)))
        .where(inArray(like.docId, docIds))
        .orderBy(asc(like.likedAt), asc(like.userId))
    : []
  const likesOf = createGroupFinder(likes, 'docId')
  return rows.map((row) => {
    const zanList = likesOf(row[key])
    return { ...row, zanList, ifZan: zanList.some((one) => one.userId === userId) ? ('Y' as const) : ('N' as const) }
  })
}

/** Deletes the comments and likes of documents that are being deleted. */
export async function removeReactions(db: Database, ...docIds: string[]) {
  await db.delete(comment).where(inArray(comment.docId, docIds))
  await db.delete(like).where(inArray(like.docId, docIds))
}

/** Fields of a new comment. Its text isn't trimmed, because the app puts blanks around mentions. */
export const commentContent = {
  detail: v.pipe(v.string('请输入评论内容'), v.maxLength(5000, '评论不能超过5000个字')),
  fileId: fields.text('附件'),
  fileName: fields.text('附件名'),
}
type Content = v.InferOutput<v.ObjectSchema<typeof commentContent, undefined>>

/** A document and the author of a comment on it, who may be from outside the team. */
type Commented = Omit<FoundDocument, 'member'> & { member: Member | Pick<Member, 'userId' | 'userName'> }

/**
 * The author of a comment: current members as such, former ones with only their name in the team, and other people with
 * the name of their account.
 */
export async function callerAsAuthor(db: Database, { userId, member }: { userId: string; member: Member | null }) {
  if (member) return member.ifValue === 'Y' ? member : { userId, userName: member.userName }
  const [person] = await db.select({ userName: account.userName }).from(account).where(eq(account.userId, userId))
  return { userId, userName: person!.userName }
}

/** Saves a comment, and notifies the people whom it mentions. The reply names those who get no notice. */
export async function addComment(db: Database, found: Commented, { detail, fileId, fileName }: Content) {
  if (!detail.trim() && !fileId) refuse('请输入评论内容')
  const { team, member, docType, docId, kind, document } = found
  if (fileId) await requireFiles(db, team.teamId, [fileId])
  await db
    .insert(comment)
    .values({ teamId: team.teamId, docType, docId, userId: member.userId, detail, fileId, fileName })
  const where = kind.title ? `“${kind.title(document)}”的评论` : '评论'
  const notice = { text: `${member.userName}在${where}中提到了你：${detail.trim()}`, page: kind.page(document) }
  const { userIds, unreachable, outsiders } = await peopleMentioned(db, found, detail)
  await notify(db, userIds, notice)
  const problems = [
    { names: unreachable, problem: '看不到这条记录' },
    { names: outsiders, problem: '收不到通知' },
  ].flatMap(({ names, problem }) => (names.length ? names.join('、') + problem : []))
  // People outside the team mustn't find out who belongs to it.
  return saved(null, 'role' in member && problems.length ? `评论成功，但${problems.join('，')}` : '评论成功')
}

/**
 * Returns the people whom a comment mentions, without its author, and the names of those who get no notice: members who
 * may not see the document (`unreachable`), and former members and people outside the team (`outsiders`). Some kinds of
 * documents also define groups, such as "@所有未读人员 " for all who haven't read a notice.
 */
async function peopleMentioned(db: Database, found: Commented, detail: string) {
  const { team, member, kind, document } = found
  // Without the names of the author, former members and outsiders, "@张三丰" would reach 张三.
  const known = await db
    .select()
    .from(teamMember)
    .where(and(eq(teamMember.teamId, team.teamId), sql`strpos(${detail}, '@' || ${teamMember.userName}) > 0`))
  const groups = Object.entries(kind.groups ?? {})
  const ownNames = [...known.map(({ userName }) => userName), ...groups.map(([name]) => name)]
  // A client called "张三 请" must not keep "@张三 请回电" from 张三.
  const isOutsider = (name: string) => !ownNames.some((own) => `${name} `.startsWith(`${own} `))
  const outsiders = (await outsidersOn(db, found)).filter(isOutsider)
  const names = namesAfterAt(detail, [...ownNames, ...outsiders])
  const userIds = new Set<string>()
  for (const [name, find] of groups) {
    if (names.has(name)) for (const userId of await find(db, document)) userIds.add(userId)
  }
  const mentioned = known.filter(({ userName }) => names.has(userName))
  const members = mentioned.filter(({ ifValue }) => ifValue === 'Y')
  const unreachable = new Set(members.map(({ userName }) => userName))
  const former = mentioned.map(({ userName }) => userName).filter((name) => !unreachable.has(name))
  for (const one of members) {
    if (!kind.maySee || (await kind.maySee(db, { team, member: one }, document))) userIds.add(one.userId)
    if (userIds.has(one.userId)) unreachable.delete(one.userName)
  }
  userIds.delete(member.userId)
  return {
    userIds: [...userIds],
    unreachable: [...unreachable],
    outsiders: [...new Set(former), ...outsiders.filter((name) => names.has(name))],
  }
}

/** Names of the people outside the team who have written the document or commented on it. */
async function outsidersOn(db: Database, { kind, docId, document }: Commented) {
  const commenters = await db
    .selectDistinct({ userName: account.userName })
    .from(comment)
    .innerJoin(account, eq(account.userId, comment.userId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, comment.teamId), eq(teamMember.userId, comment.userId)))
    .where(and(eq(comment.docId, docId), isNull(teamMember.userId)))
  const names = commenters.map(({ userName }) => userName)
  return [...new Set(kind.authorName ? [...names, kind.authorName(document)] : names)]
}

/**
 * Finds the names that follow an "@", with or without a blank behind them. A name may begin with somebody else's name
 * ("Ann Lee", "Ann"): the longest match counts. "@Annette" and "@ann.com" don't mention Ann.
 */
function namesAfterAt(detail: string, known: readonly string[]) {
  const longestFirst = [...known].sort((one, other) => other.length - one.length)
  const mentions = detail.split('@').slice(1)
  return new Set(
    mentions.map((text) =>
      longestFirst.find(
        (name) => text.startsWith(name) && !/^(\d\d|[a-z_]\.?[a-z_])/i.test(text.slice(name.length - 1)),
      ),
    ),
  )
}
