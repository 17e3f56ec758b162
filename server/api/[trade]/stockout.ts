import { command, deleted, query, saved, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { byProduct, ownerOf, permit, signedIn, type TeamGuard } from '../../calls/guards'
import { printedNote, printFields } from '../../printing/note'
import {
  createNote,
  listNotes,
  noteContent,
  noteFilters,
  onPaper,
  readNote,
  readNoteByGuid,
  removeNote,
  updateNote,
  type NoteRecord,
} from '../../subjects/goods/notes'
import { stockNote } from '../../tables/goods'

const reader = byProduct({ stock: permit('stockout_read'), vip: permit('stockout_read') })
const author = byProduct({ stock: permit('stockout_add'), vip: permit('stockout_edit') })
const editor = byProduct({ stock: permit('stockout_edit'), vip: permit('stockout_edit') })
const remover = byProduct({ stock: permit('stockout_del'), vip: permit('stockout_del') })

const owned = (guard: TeamGuard) =>
  ownerOf(stockNote, 'outId', guard, { column: stockNote.noteId, only: { direction: 'out' } })

const named = <Note extends Pick<NoteRecord, 'noteId' | 'noteNo' | 'noteDate' | 'noteType'>>({
  noteId,
  noteNo,
  noteDate,
  noteType,
  ...note
}: Note) => ({
  ...note,
  outId: noteId,
  outNo: noteNo,
  outDate: noteDate,
  outType: noteType,
})

export const getListWithItem = query(
  reader,
  { ...noteFilters, outType: fields.text('类型'), ...fields.paging },
  async ({ db, team }, { outType, ...filters }) => {
    const { list, ...totals } = await listNotes(db, team, 'out', { ...filters, noteType: outType })
    return { list: list.map(named), ...totals }
  },
)

export const getInfo = query(owned(reader), {}, async ({ db, record }) => named(await readNote(db, record)))

/** For whoever was sent the note, member or not. */
export const getInfoByGuid = query(
  signedIn,
  { teamId: fields.id, guid: fields.requiredText('单据') },
  async ({ db }, { teamId, guid }) => named(await readNoteByGuid(db, teamId, guid)),
)

export const printNote = view(owned(reader), printFields, async ({ db, team, record }, asked) =>
  printedNote(onPaper(team, await readNote(db, record)), asked),
)

const content = { ...noteContent, outDate: fields.optionalDate('日期'), outType: fields.text('类型', 20) }

export const create = command(author, content, async ({ db, ...membership }, { outDate, outType, ...body }) => {
  const created = await createNote(db, membership, 'out', { ...body, noteDate: outDate, noteType: outType })
  return saved({ outId: created.noteId })
})

export const update = command(owned(editor), content, async (context, { outDate, outType, ...body }) => {
  const { db, record, ...membership } = context
  await updateNote(db, membership, record, { ...body, noteDate: outDate, noteType: outType })
  return saved()
})

const remove = command(owned(remover), {}, async ({ db, team, record }) => {
  await removeNote(db, team, record)
  return deleted()
})
export { remove as delete }
