import { and, asc, eq, inArray, isNotNull, or, type InferSelectModel } from 'drizzle-orm'
import type { Database } from '../../database'
import { notice, noticeReading } from '../../tables/notice'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'

type Notice = InferSelectModel<typeof notice>

/** Records that a person has read a notice. Only the first time counts. */
export const recordReading = (db: Database, { noticeId, teamId }: Notice, userId: string) =>
  db.insert(noticeReading).values({ noticeId, userId, teamId }).onConflictDoNothing()

/**
 * The members whom the notice is for, and those who have left since reading it; `readAt` is empty for those who have
 * not opened it.
 */
export const noticeRecipients = (db: Database, { noticeId, teamId, readerIds }: Notice) =>
  db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      avatarUrl: account.smallAvatarUrl,
      ifValue: teamMember.ifValue,
      readAt: noticeReading.readAt,
    })
    .from(teamMember)
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .leftJoin(noticeReading, and(eq(noticeReading.noticeId, noticeId), eq(noticeReading.userId, teamMember.userId)))
    .where(
      and(
        eq(teamMember.teamId, teamId),
        or(eq(teamMember.ifValue, 'Y'), isNotNull(noticeReading.readAt)),
        readerIds.length ? inArray(teamMember.userId, readerIds) : undefined,
      ),
    )
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
