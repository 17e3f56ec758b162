import { and, eq, inArray, max, sql } from 'drizzle-orm'
import type { RecordKind } from '../../../rules/crm'
import type { Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { crmClaim, crmRecord, type CrmRecord } from '../../tables/crm'
import { crmAct } from '../../tables/crmDeals'
import { requireMember } from '../members'
import { settingsOf } from '../teamRecord'
import { handOverReminders } from './reminders'

const pools = {
  cus: { open: 'ifEnablePublicCus', free: 'ifFreeClainCus' },
  lead: { open: 'ifEnablePublicLead', free: 'ifFreeClainLead' },
} as const
export const recordKindOf = ({ ifCus }: Pick<CrmRecord, 'ifCus'>): RecordKind => (ifCus === 'Y' ? 'cus' : 'lead')

/** Whether the team has a public pool for this kind of record. */
export const hasPublicPool = (team: Team, kind: RecordKind) => settingsOf(team)[pools[kind].open] === 'Y'

/** Refuses the call if the public pool is switched off: nobody would see a record in it. */
export function requirePool(team: Team, kind: RecordKind) {
  if (!hasPublicPool(team, kind)) refuse(kind === 'cus' ? `公海${settingsOf(team).cusLabel}未开启` : '公海线索未开启')
}

export const membersMayClaim = (team: Team, kind: RecordKind) => settingsOf(team)[pools[kind].free] === 'Y'

const idsOf = (records: readonly Pick<CrmRecord, 'cusId'>[]) => records.map(({ cusId }) => cusId)

/** Ends the current entry in each record's history of salespeople, and notes why. */
const endClaims = (db: Database, cusIds: string[], finishStatus: string, finishReason = '') =>
  db
    .update(crmClaim)
    .set({ finishStatus, finishReason, finishDate: sql`localtimestamp` })
    .where(and(inArray(crmClaim.cusId, cusIds), eq(crmClaim.finishStatus, '')))

/** Makes an active member the salesperson of these records. The caller must have locked them. */
export async function assignRecords(db: Database, team: Team, records: readonly CrmRecord[], salesId: string) {
  const given = idsOf(records.filter((record) => record.salesId !== salesId))
  if (!given.length) return
  await requireMember(db, team, salesId)
  await endClaims(db, given, '转给他人')
  await db
    .update(crmRecord)
    .set({ salesId, ifPublic: 'N', ownedSince: sql`current_date` })
    .where(inArray(crmRecord.cusId, given))
  await addClaims(db, team, given, salesId)
  await handOverReminders(db, team, given, salesId)
}

/** Adds a new salesperson to each record's history. The records themselves stay unchanged. */
export const addClaims = (db: Database, { teamId }: Team, cusIds: readonly string[], salesId: string) =>
  db.insert(crmClaim).values(cusIds.map((cusId) => ({ teamId, cusId, salesId })))

/** Returns records to the public pool, and notes why. The caller must have locked them. */
export async function releaseRecords(db: Database, team: Team, records: readonly CrmRecord[], reason: string) {
  for (const kind of new Set(records.map(recordKindOf))) requirePool(team, kind)
  const released = idsOf(records.filter(({ ifPublic }) => ifPublic === 'N'))
  if (!released.length) return
  await requireLatestSeen(db, released)
  await endClaims(db, released, '丢公海', reason)
  await db.update(crmRecord).set({ salesId: null, ifPublic: 'Y' }).where(inArray(crmRecord.cusId, released))
}

/**
 * Refuses the call if the caller hasn't seen the latest follow-up of a record: a record with fresh progress stays with
 * its salesperson. To check this, rewrites the follow-up unchanged: the database refuses to overwrite rows that others
 * have written since the caller loaded the page.
 */
function requireLatestSeen(db: Database, cusIds: string[]) {
  const { actId, cusId } = crmAct
  const latest = db
    .select({ actId: max(actId) })
    .from(crmAct)
    .where(inArray(cusId, cusIds))
    .groupBy(cusId)
  return db.update(crmAct).set({ cusId }).where(inArray(actId, latest))
}
