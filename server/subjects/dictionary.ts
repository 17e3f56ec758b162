import { and, asc, eq } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { command, deleted, query, saved } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { anyMember, ownerOf, type TeamGuard } from '../calls/guards'
import { refuse } from '../calls/refusal'
import { dictionaryEntry } from '../tables/dictionary'

interface DictionarySettings<Id extends string, Name extends string> {
  /** The path of its endpoints, without the slash before it. */
  list: string
  /** Names of an entry's fields on the wire. */
  id: Id
  name: Name
  /** What one entry is called. */
  noun: string
  changedBy: TeamGuard
  /** By which records name an entry. One that is named can't be deleted. */
  usedIn: PgColumn
}

/**
 * The endpoints of a flat list of names. Each list has its own words for the same thing: `acId` and `acName`,
 * `typeId` and `typeName`.
 */
export function dictionary<Id extends string, Name extends string>(settings: DictionarySettings<Id, Name>) {
  const { list, id, name, noun, changedBy, usedIn } = settings
  const nameField = { [name]: fields.requiredText(`${noun}名称`, 50) } as Record<
    Name,
    ReturnType<typeof fields.requiredText>
  >
  /** The list's own word for an entry's id, as guards and bodies know it. */
  const entryOfList = ownerOf(dictionaryEntry, id, changedBy, {
    column: dictionaryEntry.entryId,
    only: eq(dictionaryEntry.list, list),
  })
  type Entry = Record<Id | Name, string> & { isInOut: string }

  return {
    getList: query(anyMember, { inOut: fields.inOutOrBoth }, async ({ db, team }, { inOut }) => {
      const entries = await db
        .select()
        .from(dictionaryEntry)
        .where(
          and(
            eq(dictionaryEntry.teamId, team.teamId),
            eq(dictionaryEntry.list, list),
            inOut ? eq(dictionaryEntry.isInOut, inOut) : undefined,
          ),
        )
        .orderBy(asc(dictionaryEntry.entryId))
      return entries.map((entry) => ({ [id]: entry.entryId, [name]: entry.name, isInOut: entry.isInOut }) as Entry)
    }),

    create: command(changedBy, { ...nameField, inOut: fields.inOutOrBoth }, async ({ db, team }, body) => {
      const { inOut: isInOut } = body as { inOut: string }
      const values = { teamId: team.teamId, list, name: (body as Record<Name, string>)[name], isInOut }
      const [created] = await db.insert(dictionaryEntry).values(values).returning()
      return saved({ [id]: created!.entryId } as Record<Id, string>)
    }),

    rename: command(entryOfList, nameField, async ({ db, record }, body) => {
      await db
        .update(dictionaryEntry)
        .set({ name: (body as Record<Name, string>)[name] })
        .where(eq(dictionaryEntry.entryId, record.entryId))
      return saved()
    }),

    remove: command(entryOfList, {}, async ({ db, record }) => {
      const used = await db.select({ usedIn }).from(usedIn.table).where(eq(usedIn, record.entryId)).limit(1)
      if (used.length) refuse(`该${noun}已有记录，不能删除`)
      await db.delete(dictionaryEntry).where(eq(dictionaryEntry.entryId, record.entryId))
      return deleted()
    }),
  }
}
