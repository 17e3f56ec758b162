/*
 * Builds the request handlers for stock notes once per direction, so that goods coming in and
 * goods leaving share one implementation and differ only in field names, rights and the rows they
 * touch. Requests carry names such as `inDate`; these are turned into neutral ones such as
 * `noteDate` before the functions in `notes` run, and records are renamed back on the way out.
 * Guards come first and hand the handlers a team, a membership or the note found.
 */
import * as v from 'valibot'
import { stockNoteRights, type Direction } from '../../../rules/goods'
import { command, deleted, overwrite, query, saved, view, type Answer, type Endpoint } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, allowedTo } from '../../calls/guards'
import { noteResponse, printFields } from '../../printing/note'
import { stockNote } from '../../tables/goods'
import {
  outdatedStockCountQuestion,
  createNote,
  listNotes,
  noteContent,
  noteFilters,
  toPrintedNote,
  readStockNote,
  removeNote,
  updateNote,
  type NoteBody,
  type NoteRecord,
} from './notes'

/** Field names begin with the note's direction, such as `inNo` and `outNo`. */
type Word<D extends Direction, What extends 'Id' | 'No' | 'Date' | 'Type'> = `${D}${What}`
type Texts<Words extends string> = Record<Words, string>
type Ids<Words extends string> = Record<Words, string | number>

/**
 * The fields that carry neutral names inside the domain functions and a direction's name in
 * requests and replies.
 */
type Heading = 'noteId' | 'noteNo' | 'noteDate' | 'noteType'
type Named<D extends Direction, Note = NoteRecord> = Omit<Note, Heading> & Texts<Word<D, 'Id' | 'No' | 'Date' | 'Type'>>

/**
 * Date and type may be left out: `headOf` then takes today's date and an empty type.
 */
type Content<D extends Direction> = v.InferInput<v.ObjectSchema<typeof noteContent, undefined>> &
  Partial<Texts<Word<D, 'Date' | 'Type'>>>
type Asked<D extends Direction> = Partial<Texts<Word<D, 'Type'> | 'q' | 'prodId'> & Ids<'page' | 'rows' | 'lines'>>

/**
 * The id of the new stock note. But if the stock of goods has changed since they were counted, nothing is saved, and
 * `stockNow` has their present stock.
 */
type Created<D extends Direction> = Partial<Texts<Word<D, 'Id'>>> & { stockNow?: Texts<string> }

/**
 * Has to be kept in step with the handlers by hand, because the result of `noteEndpoints` is cast
 * to it and the compiler doesn't compare the two.
 */
interface NoteEndpoints<D extends Direction> {
  getListWithItem: Endpoint<Ids<'teamId'> & Asked<D>, { list: Named<D>[]; amount: string; amt: string }>
  getInfo: Endpoint<Ids<Word<D, 'Id'>>, Named<D>>
  printNote: Endpoint<Ids<Word<D, 'Id'>>, Response>
  create: Endpoint<Ids<'teamId'> & Content<D>, Answer<Created<D>>>
  update: Endpoint<Ids<Word<D, 'Id'>> & Content<D>, Answer<null>>
  remove: Endpoint<Ids<Word<D, 'Id'>>, Answer<null>>
}

/** Renames the fields of a note for its direction, such as `noteNo` to `inNo`. */
export const renameForDirection = <D extends Direction, Note extends Pick<NoteRecord, Heading>>(
  direction: D,
  { noteId, noteNo, noteDate, noteType, ...note }: Note,
) => {
  // The keys are the endings of the final names: for "out", `Id` becomes `outId` and `No` becomes
  // `outNo`.
  const heading = { Id: noteId, No: noteNo, Date: noteDate, Type: noteType }
  const inWords = Object.entries(heading).map(([what, value]) => [direction + what, value])
  return { ...note, ...Object.fromEntries(inWords) } as Named<D, Note>
}

/** Returns the endpoints for stock notes of one direction: goods that come in ("in") or leave ("out"). */
export function noteEndpoints<D extends Direction>(direction: D) {
  const [noteId, noteDate, noteType] = [`${direction}Id`, `${direction}Date`, `${direction}Type`]
  // Shared by the filters of the list and by the form, so a type is checked the same way in both.
  const typeField: Record<string, ReturnType<typeof fields.text>> = { [noteType]: fields.text('类型', 20) }
  const content = { ...noteContent, [noteDate]: fields.optionalDate('日期'), ...typeField }
  // The reverse of `renameForDirection` for a form: with "in", `inDate` and `inType` become
  // `noteDate` and `noteType`, and the other fields pass unchanged.
  const read = (body: object) => {
    const { [noteDate]: date, [noteType]: type, ...rest } = body as Record<string, unknown>
    return { ...rest, noteDate: date, noteType: type } as NoteBody
  }

  const rights = stockNoteRights(direction)
  const owned = (act: 'read' | 'edit' | 'remove') =>
    recordGuard(stockNote, noteId, allowedTo(act, rights), { column: stockNote.noteId, only: { direction } })

  return {
    getListWithItem: query(allowedTo('read', rights), { ...noteFilters, ...typeField }, async ({ db, team }, asked) => {
      // The type arrives under the direction's name, such as `inType`. Left out, it becomes empty,
      // which `listNotes` takes as no filter.
      const { [noteType]: type = '' } = asked as object as Record<string, string>
      const { list, ...totals } = await listNotes(db, team, direction, { ...asked, noteType: type })
      return { list: list.map((note) => renameForDirection(direction, note)), ...totals }
    }),

    getInfo: query(owned('read'), {}, async ({ db, record }) =>
      renameForDirection(direction, await readStockNote(db, record)),
    ),

    printNote: view(owned('read'), printFields, async ({ db, team, record }, asked) =>
      noteResponse(toPrintedNote(team, await readStockNote(db, record)), asked),
    ),

    create: command(allowedTo('add', rights), content, async ({ db, ...membership }, body) => {
      // The question has to come before `createNote`: it returns while nothing is written yet, and
      // the goods it locked keep the stock just compared until the note is saved in the same
      // transaction.
      const note = read(body)
      const question = await outdatedStockCountQuestion(db, membership.team, note)
      if (question) return question
      const created = await createNote(db, membership, direction, note)
      return saved({ [noteId]: created.noteId })
    }),

    update: overwrite(owned('edit'), content, async ({ db, record, ...membership }, body) => {
      await updateNote(db, membership, record, read(body))
      return saved()
    }),

    remove: command(owned('remove'), {}, async ({ db, team, record }) => {
      await removeNote(db, team, record)
      return deleted()
    }),
  } as unknown as NoteEndpoints<D>
}
