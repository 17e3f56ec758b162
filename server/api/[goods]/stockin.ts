import { command, deleted, query, saved, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, byProduct, ownerOf, permit, supervisor, type TeamGuard } from '../../calls/guards'
import { printedNote, printFields } from '../../printing/note'
import {
  createNote,
  listNotes,
  noteContent,
  noteFilters,
  onPaper,
  readNote,
  removeNote,
  updateNote,
  type NoteRecord,
} from '../../subjects/goods/notes'
import { stockNote } from '../../tables/goods'

const reader = byProduct({ stock: permit('stockin_read'), vip: permit('stockin_read'), lend: anyMember })
const author = byProduct({ stock: permit('stockin_add'), vip: permit('stockin_edit'), lend: supervisor })
const editor = byProduct({ stock: permit('stockin_edit'), vip: permit('stockin_edit'), lend: supervisor })
const remover = byProduct({ stock: permit('stockin_del'), vip: permit('stockin_del'), lend: supervisor })

const owned = (guard: TeamGuard) =>
  ownerOf(stockNote, 'inId', guard, { column: stockNote.noteId, only: { direction: 'in' } })

const named = ({ noteId, noteNo, noteDate, noteType, ...note }: NoteRecord) => ({
  ...note,
  inId: noteId,
  inNo: noteNo,
  inDate: noteDate,
  inType: noteType,
})

export const getListWithItem = query(
  reader,
  { ...noteFilters, inType: fields.text('类型'), ...fields.paging },
  async ({ db, team }, { inType, ...filters }) => {
    const { list, ...totals } = await listNotes(db, team, 'in', { ...filters, noteType: inType })
    return { list: list.map(named), ...totals }
  },
)

export const getInfo = query(owned(reader), {}, async ({ db, record }) => named(await readNote(db, record)))

export const printNote = view(owned(reader), printFields, async ({ db, team, record }, asked) =>
  printedNote(onPaper(team, await readNote(db, record)), asked),
)

const content = { ...noteContent, inDate: fields.optionalDate('日期'), inType: fields.text('类型', 20) }

export const create = command(author, content, async ({ db, ...membership }, { inDate, inType, ...body }) => {
  const created = await createNote(db, membership, 'in', { ...body, noteDate: inDate, noteType: inType })
  return saved({ inId: created.noteId })
})

export const update = command(owned(editor), content, async (context, { inDate, inType, ...body }) => {
  const { db, record, ...membership } = context
  await updateNote(db, membership, record, { ...body, noteDate: inDate, noteType: inType })
  return saved()
})

const remove = command(owned(remover), {}, async ({ db, team, record }) => {
  await removeNote(db, team, record)
  return deleted()
})
export { remove as delete }
