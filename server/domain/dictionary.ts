import { and, asc, eq, ne, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { command, deleted, overwrite, query, saved, type Answer, type Endpoint } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { anyMember, recordGuard, type TeamGuard } from '../calls/guards'
import { refuse } from '../calls/refusal'
import type { Database } from '../database'
import { contains } from '../database/sqlText'
import { dictionaryEntry } from '../tables/dictionary'
import { removeFromArrayColumns, renameInRecords } from './copiedNames'

type TextField = v.GenericSchema<any, string>

/**
 * Settings for a team's own list of names, such as units of goods. `id`, `name` and the keys of `details` are the names
 * of an entry's fields in requests and replies, such as `acId` and `acName`.
 */
type DictionarySettings<Id extends string, Name extends string, Detail extends string> = {
  /** Path of the list's endpoints without the leading slash, such as "cash/ac". */
  list: string
  id: Id
  name: Name
  /** Fields of an entry other than its name. */
  details?: Record<Detail, TextField>
  /** The word for an entry in messages. */
  noun: string
  changedBy: TeamGuard
  /** Members who may add entries; by default, those who may change them (`changedBy`). */
  addedBy?: TeamGuard
  /** By default, the oldest entry comes first. */
  order?: SQL
} & (
  | {
      /** Columns that refer to an entry by its id. An entry can't be deleted while a record refers to it. */
      usedIn: PgColumn | readonly PgColumn[]
    }
  | {
      /** Columns that hold an entry's name, not its id. Renaming the entry changes them, too. */
      keptIn: readonly PgColumn[]
      /** Set if each column holds several names. Requests join them by commas, so a name can't contain a comma. */
      areJoined?: true
    }
)

type Texts<Word extends string> = Record<Word, string>
type Ids<Id extends string> = Record<Id, string | number>
type Asked<Word extends string> = Partial<Record<Word, string | number>>
type Paging = Record<'page' | 'rows', number>

interface Dictionary<
  Id extends string,
  Name extends string,
  Detail extends string,
  Entry = Texts<'teamId' | Id | Name | Detail>,
> {
  entriesOf(db: Database, teamId: string, asked: Asked<Id | Name | Detail> & Paging): Promise<Entry[]>
  /** Returns the list or a page of it, optionally filtered by a part of the name, by details or by id. */
  getList: Endpoint<Ids<'teamId'> & Asked<Id | Name | Detail | keyof Paging>, Entry[]>
  /** Like `getList`, but also returns the number of all entries that match. */
  getCountedList: Endpoint<Ids<'teamId'> & Asked<Id | Name | Detail | keyof Paging>, { list: Entry[]; total: number }>
  getInfo: Endpoint<Ids<Id>, Entry>
  create: Endpoint<Ids<'teamId'> & Texts<Name> & Partial<Texts<Detail>>, Answer<Texts<Id>>>
  /** Changes the name alone. */
  rename: Endpoint<Ids<Id> & Texts<Name>, Answer<null>>
  update: Endpoint<Ids<Id> & Texts<Name> & Partial<Texts<Detail>>, Answer<null>>
  remove: Endpoint<Ids<Id>, Answer<null>>
}

/** Makes simultaneous changes of a list wait for each other, so that no name is added twice. */
export const lockNames = (db: Database, teamId: string, list: string) =>
  db.execute(sql`select pg_advisory_xact_lock(hashtext(${`${list} ${teamId}`}))`)

/** Returns the endpoints for a team's own list of names, such as units of goods. */
export function dictionary<Id extends string, Name extends string, Detail extends string = never>(
  settings: DictionarySettings<Id, Name, Detail>,
): Dictionary<Id, Name, Detail>
export function dictionary(settings: DictionarySettings<string, string, string>) {
  const { list, id, name, details = {}, noun, changedBy, addedBy = changedBy, order } = settings
  const { entryId, teamId: ofTeam, list: ofList, name: entryName, details: entryDetails } = dictionaryEntry

  const inWords = (entry: Pick<typeof dictionaryEntry.$inferSelect, 'teamId' | 'entryId' | 'name' | 'details'>) => ({
    teamId: entry.teamId,
    [id]: entry.entryId,
    [name]: entry.name,
    ...entry.details,
  })
  const detailsIn = (body: object) => Object.fromEntries(Object.entries(body).filter(([word]) => word in details))
  const filledIn = (asked: object) => Object.fromEntries(Object.entries(detailsIn(asked)).filter(([, value]) => value))

  const entryFor = (guard: TeamGuard) => recordGuard(dictionaryEntry, id, guard, { column: entryId, only: { list } })
  const isJoined = 'areJoined' in settings
  const nameField: Record<string, TextField> = {
    [name]: v.pipe(
      fields.requiredText(`${noun}名称`, 50),
      v.check((typed) => !isJoined || !typed.includes(','), `${noun}名称不能包含逗号`),
    ),
  }
  const askedFields = {
    ...Object.fromEntries([name, ...Object.keys(details)].map((word) => [word, fields.text(noun)])),
    [id]: fields.optionalId,
    ...fields.pagingOrAll,
  }

  const matching = (teamId: string, asked: Asked<string>) =>
    and(
      eq(ofTeam, teamId),
      eq(ofList, list),
      asked[id] ? eq(entryId, String(asked[id])) : undefined,
      contains(String(asked[name] ?? ''), entryName),
      sql`${entryDetails} @> ${JSON.stringify(filledIn(asked))}`,
    )

  async function entriesOf(db: Database, teamId: string, asked: Asked<string> & Paging) {
    const { page, rows } = asked
    const entries = await db
      .select({ entryId, name: entryName, details: entryDetails })
      .from(dictionaryEntry)
      .where(matching(teamId, asked))
      .orderBy(...(order ? [order] : []), asc(entryId))
      .limit(rows)
      .offset((page - 1) * rows)
    return entries.map((entry) => inWords({ ...entry, teamId }))
  }

  /** Refuses a name that another entry has: neither people nor records that hold names could tell the two apart. */
  async function refuseSecond(db: Database, teamId: string, newName: string, ownDetails: Texts<string>, ownId = '0') {
    await lockNames(db, teamId, list)
    const isSecond = and(
      ...[eq(ofTeam, teamId), eq(ofList, list), eq(entryName, newName), ne(entryId, ownId)],
      // If records refer to entries by id, entries with different details may have the same name.
      'usedIn' in settings ? eq(entryDetails, ownDetails) : undefined,
    )
    const [second] = await db.select().from(dictionaryEntry).where(isSecond).limit(1)
    if (second) refuse(`已有名称相同的${noun}`, name)
  }

  const changing = (detailFields: Record<string, TextField>) =>
    overwrite(
      entryFor(changedBy),
      { ...nameField, ...v.partial(v.object(detailFields)).entries },
      async ({ db, record }, body) => {
        const newName = body[name]!
        await refuseSecond(db, record.teamId, newName, record.details, record.entryId)
        await db
          .update(dictionaryEntry)
          .set({ name: newName, details: { ...record.details, ...detailsIn(body) } })
          .where(eq(entryId, record.entryId))
        if ('keptIn' in settings) await renameInRecords(db, settings.keptIn, record, newName)
        return saved()
      },
    )

  return {
    entriesOf,
    getList: query(anyMember, askedFields, ({ db, team }, asked) => entriesOf(db, team.teamId, asked)),

    getCountedList: query(anyMember, askedFields, async ({ db, team }, asked) => ({
      list: await entriesOf(db, team.teamId, asked),
      total: await db.$count(dictionaryEntry, matching(team.teamId, asked)),
    })),

    getInfo: query(entryFor(anyMember), {}, async ({ record }) => inWords(record)),

    create: command(addedBy, { ...nameField, ...details }, async ({ db, team: { teamId } }, body) => {
      const newName = body[name]!
      await refuseSecond(db, teamId, newName, detailsIn(body))
      const values = { teamId, list, name: newName, details: detailsIn(body) }
      const [created] = await db.insert(dictionaryEntry).values(values).returning()
      return saved({ [id]: created!.entryId })
    }),

    rename: changing({}),
    update: changing(details),

    remove: command(entryFor(changedBy), {}, async ({ db, record }) => {
      if ('usedIn' in settings) {
        for (const usedIn of [settings.usedIn].flat() as PgColumn[]) {
          const used = await db.select({ usedIn }).from(usedIn.table).where(eq(usedIn, record.entryId)).limit(1)
          if (used.length) refuse(`该${noun}已有记录，不能删除`)
        }
      } else await removeFromArrayColumns(db, settings.keptIn, record)
      await db.delete(dictionaryEntry).where(eq(entryId, record.entryId))
      return deleted()
    }),
  }
}
