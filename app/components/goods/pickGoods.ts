import { callPageBelow, currentPage, type Query } from '@/app/shell/stack'
import { pickFrom } from '@/app/utils/pickFrom'
import { productOfPage } from '@/app/utils/useTeam'
import type { GoodsLine } from './goods'

/** Opens the goods picker with a document's lines in the cart, and returns the new lines. */
export function pickGoods(lines: readonly GoodsLine[], query: Query = {}, pickerName = 'pick') {
  const page = currentPage()!
  page.callbacks.goodsSoFar = () => lines
  return pickFrom<GoodsLine[]>(`/${productOfPage(page)}/prod/${pickerName}`, query)
}

/** Returns the lines of the document from which the picker was opened. */
export const goodsSoFar = () => (callPageBelow('goodsSoFar') ?? []) as GoodsLine[]
