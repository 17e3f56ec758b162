import type { GoodsLine } from '@/app/components/goods/goods'
import { request, type ObjOf } from '@/app/utils/request'
import type { firstLines, PageRequest } from '@/app/utils/paging'
import type { useTeam } from '@/app/utils/useTeam'
import type { ProductIdIn } from '@/products/families'
import { stockNoteRights, stockNoteTypes, type Direction } from '@/rules/goods'
import { noteFeatures } from './noteProducts'

interface Content {
  noteDate: string
  noteType: string
  refId: string
  remark: string
  itemList: GoodsLine[]
  formId: string
}

interface NoteFilters {
  q?: string
  noteType?: string
  prodId?: string
}

type ListRequest = PageRequest & typeof firstLines & { teamId: string }

type StockIn = ObjOf<'/stock/stockin/getInfo'>
type StockOut = ObjOf<'/stock/stockout/getInfo'>

const fromStockIn = ({ inId: noteId, inNo: noteNo, inDate: noteDate, inType: noteType, ...note }: StockIn) => ({
  noteId,
  noteNo,
  noteDate,
  noteType,
  ...note,
})
const fromStockOut = ({ outId: noteId, outNo: noteNo, outDate: noteDate, outType: noteType, ...note }: StockOut) => ({
  noteId,
  noteNo,
  noteDate,
  noteType,
  ...note,
})
/** A stock note, by which goods came in (入库单) or went out (出库单). */
export type Note = ReturnType<typeof fromStockIn>

/**
 * Returns the requests for notes of one direction. Both directions then have the same field names: `noteId`, not `inId`
 * or `outId`.
 */
export function noteRequests(projectId: string, direction: Direction) {
  // "stock" stands for any of the app's products with stock notes: all have the same endpoints.
  const product = projectId as 'stock'
  if (direction === 'in') {
    return {
      load: async (inId: string) => ({
        obj: fromStockIn((await request(`/${product}/stockin/getInfo`, { inId })).obj),
      }),
      async list({ noteType: inType, ...filters }: NoteFilters & ListRequest) {
        const { obj } = await request(`/${product}/stockin/getListWithItem`, { inType, ...filters })
        return { obj: { ...obj, list: obj.list.map(fromStockIn) } }
      },
      save: (teamId: string, inId: string | undefined, { noteDate: inDate, noteType: inType, ...note }: Content) =>
        inId
          ? request(`/${product}/stockin/update`, { inId, inDate, inType, ...note })
          : request(`/${product}/stockin/create`, { teamId, inDate, inType, ...note }),
      remove: (inId: string) => request(`/${product}/stockin/delete`, { inId }),
    }
  }
  return {
    load: async (outId: string) => ({
      obj: fromStockOut((await request(`/${product}/stockout/getInfo`, { outId })).obj),
    }),
    async list({ noteType: outType, ...filters }: NoteFilters & ListRequest) {
      const { obj } = await request(`/${product}/stockout/getListWithItem`, { outType, ...filters })
      return { obj: { ...obj, list: obj.list.map(fromStockOut) } }
    },
    save: (teamId: string, outId: string | undefined, { noteDate: outDate, noteType: outType, ...note }: Content) =>
      outId
        ? request(`/${product}/stockout/update`, { outId, outDate, outType, ...note })
        : request(`/${product}/stockout/create`, { teamId, outDate, outType, ...note }),
    remove: (outId: string) => request(`/${product}/stockout/delete`, { outId }),
  }
}

/** Returns what the member may do with notes, and whether they see prices. */
export function notePermissions(team: ReturnType<typeof useTeam>, direction: Direction) {
  const { add, edit, remove } = stockNoteRights(direction)[team.projectId as ProductIdIn<'goods'>]
  const { showsPrice, isPrinted, onlyEditorsAct } = noteFeatures(team.projectId)
  const mayAct = !onlyEditorsAct || team.has(edit)
  return {
    showsPrice: showsPrice(team),
    mayAdd: team.has(add),
    mayEdit: team.has(edit),
    mayRemove: mayAct && team.has(remove),
    mayPrint: mayAct && !!isPrinted,
  }
}

/** Returns the type of a note or, if that type isn't offered any more, the first one that is. */
export const noteTypeOrFirst = (direction: Direction, noteType: string) =>
  stockNoteTypes[direction].find((name) => name === noteType) ?? stockNoteTypes[direction][0]
