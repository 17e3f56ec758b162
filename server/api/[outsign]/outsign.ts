/*
 * Records where members are when they check in, and lists these check-ins by signer and period.
 * The list widens with the caller's role, whereas reading, changing or deleting a single check-in
 * goes through ownSignIn, which admits only the person who signed in. Only the remark can be
 * changed later; position and time stay as they were recorded.
 */
import { and, desc, eq, gte, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, isSupervisor, stricterGuard, recordGuard } from '../../calls/guards'
import { refuseAccess } from '../../calls/refusal'
import { truncatedForList, orEmpty } from '../../database/sqlText'
import { outsign } from '../../tables/outsign'
import { teamMember } from '../../tables/teams'

const filters = {
  signerId: fields.optionalId,
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
}

/**
 * Check-ins of members who work outside the office, newest first. Members see their own; those who lead the team see
 * everybody's.
 */
export const getList = query(anyMember, { ...filters, ...fields.paging }, async ({ db, team, member }, body) => {
  const { startDate, endDate, page, rows } = body
  // Without a signer in the request, supervisors get undefined, which means no filter, and others
  // get their own id. The next line then refuses members who ask for somebody else.
  const signerId = body.signerId ?? (isSupervisor({ team, member }) ? undefined : member.userId)
  if (signerId && signerId !== member.userId && !isSupervisor({ team, member })) refuseAccess()
  // The left join keeps check-ins whose signer has no member row, with an empty name. The end date
  // counts in full: 2020-01-31 includes everything before midnight at the start of 2020-02-01. The
  // id settles equal times, so that pages neither repeat nor skip entries; page 3 with 20 rows
  // skips 40.
  const list = await db
    .select({
      signId: outsign.signId,
      signerId: outsign.signerId,
      signerName: orEmpty(teamMember.userName),
      signDate: sql<string>`${outsign.signDatetime}::date::text`,
      signDatetime: outsign.signDatetime,
      location: outsign.location,
      gpsJD: outsign.gpsJD,
      gpsWD: outsign.gpsWD,
      detail: truncatedForList(outsign.detail, rows),
    })
    .from(outsign)
    .leftJoin(teamMember, and(eq(teamMember.teamId, outsign.teamId), eq(teamMember.userId, outsign.signerId)))
    .where(
      and(
        eq(outsign.teamId, team.teamId),
        signerId ? eq(outsign.signerId, signerId) : undefined,
        startDate ? gte(outsign.signDatetime, startDate) : undefined,
        endDate ? sql`${outsign.signDatetime} < ${endDate}::date + 1` : undefined,
      ),
    )
    .orderBy(desc(outsign.signDatetime), desc(outsign.signId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list }
})

const detail = fields.text('备注', 10_000)
/**
 * Checks the range as degrees, then converts to a string, the form in which positions are stored
 * and returned.
 */
const coordinate = (label: string, most: 90 | 180) => v.pipe(fields.degrees(label, most), v.transform(String))

/** Checks the caller in at the position that the phone sends. The server adds the time. */
export const create = command(
  anyMember,
  {
    location: fields.text('位置', 500),
    gpsJD: coordinate('经度', 180),
    gpsWD: coordinate('纬度', 90),
    detail,
  },
  async ({ db, team, member }, { location, gpsJD, gpsWD, detail }) => {
    const { teamId } = team
    // The signer is taken from the membership and not from the form, so nobody can check in for
    // others.
    await db.insert(outsign).values({ teamId, signerId: member.userId, location, gpsJD, gpsWD, detail })
    return saved(null, '签到成功')
  },
)

/**
 * Supervisors are no exception here, although the list shows them everybody's check-ins.
 */
const ownSignIn = stricterGuard(
  recordGuard(outsign, 'signId'),
  'who signed in',
  ({ record, member }) => record.signerId === member.userId,
)

/**
 * Returns the whole remark, which a long list may have shortened.
 */
export const getInfo = query(ownSignIn, {}, async ({ record: { detail } }) => ({ detail }))

export const update = overwrite(ownSignIn, { detail }, async ({ db, record }, { detail }) => {
  await db.update(outsign).set({ detail }).where(eq(outsign.signId, record.signId))
  return saved()
})

const remove = command(ownSignIn, {}, async ({ db, record }) => {
  await db.delete(outsign).where(eq(outsign.signId, record.signId))
  return deleted()
})
export { remove as delete }
