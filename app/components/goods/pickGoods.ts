import { callPageBelow, currentPage, type Query } from '@/app/shell/stack'
import { pickFrom } from '@/app/utils/pickFrom'
import { productOf } from '@/app/utils/useTeam'
import type { GoodsLine } from './goods'

/** Lets the person put together a document's goods, beginning with those that are on it. */
export function pickGoods(lines: readonly GoodsLine[], query: Query = {}, picker = 'pick') {
  const page = currentPage()!
  page.callbacks.goodsSoFar = () => lines
  return pickFrom<GoodsLine[]>(`/${productOf(page)}/prod/${picker}`, query)
}

/** For the picker: what the document below it holds. */
export const goodsSoFar = () => (callPageBelow('goodsSoFar') ?? []) as GoodsLine[]
