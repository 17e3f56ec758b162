import type { GoodsLine } from '@/app/components/goods/goods'
import type { useTeam } from '@/app/utils/useTeam'
import type { MemberOf } from '@/products/families'
import type { Direction } from '@/rules/goods'

interface NoteProduct {
  /** Whether notes say why goods moved, by which people also look for them. Elsewhere they go by their number. */
  hasTypes?: true
  /** Whether notes say who brought the goods, or got them. */
  hasPartner?: true
  /** What one types to find a note, where there are no types to choose from. */
  searchHint?: string
  /** How many lines of each note the list shows, and below it what all notes come to. */
  linesInList?: number
  /** Whether those who may add no notes see that total, too. */
  totalsForAll?: true
  showsPrice(team: ReturnType<typeof useTeam>): boolean
  /** What goods cost when they come onto a note by their code. Without it, nothing is scanned. */
  priceOf?(goods: GoodsLine, direction: Direction): string | undefined
  /** Of quantities. */
  decimals: 2 | 4
  /** Whether goods go by their number here, not by their size or make. */
  goodsHaveNumbers?: true
  isPrinted?: true
  /** Whether only those who edit notes are offered to print and delete them. */
  onlyEditorsAct?: true
  /** Whether the partner can be sent the note by which goods left. */
  isForwarded?: true
}

/** What differs from product to product in the notes by which goods come in, or leave. */
const noteProducts: Readonly<Record<MemberOf<'goods'>, NoteProduct>> = {
  stock: {
    hasPartner: true,
    searchHint: '搜索往来单位,单号,商品',
    linesInList: 3,
    showsPrice: (team) => team.isOn('ifEnablePrice'),
    priceOf: ({ inPrice, outPrice }, direction) => (direction === 'in' ? inPrice : outPrice),
    decimals: 4,
    isPrinted: true,
    isForwarded: true,
  },
  vip: {
    hasTypes: true,
    linesInList: Infinity,
    totalsForAll: true,
    showsPrice: () => true,
    priceOf: ({ stockPrice }) => stockPrice,
    decimals: 2,
    isPrinted: true,
    onlyEditorsAct: true,
  },
  lend: {
    searchHint: '搜索单号',
    showsPrice: () => false,
    decimals: 4,
    goodsHaveNumbers: true,
  },
}

export const noteProduct = (projectId: string) => noteProducts[projectId as MemberOf<'goods'>]
