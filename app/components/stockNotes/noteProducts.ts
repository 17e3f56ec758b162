import type { GoodsLine } from '@/app/components/goods/goods'
import type { useTeam } from '@/app/utils/useTeam'
import type { ProductIdIn } from '@/products/families'
import type { Direction } from '@/rules/goods'

interface NoteProduct {
  /**
   * Notes have a type, such as "采购入库". Lists can be filtered by it, and show it as a note's title instead of the
   * number.
   */
  hasTypes?: true
  /** Notes name a business partner: the supplier or the receiver. */
  hasPartner?: true
  /** Placeholder of the search box above the list. Lists that are filtered by type have no search box. */
  searchHint?: string
  /** Number of lines that the list shows of each note. If set, the list also shows the total amount of all notes. */
  linesInList?: number
  /** The list shows the total amount of all notes even to members who can't add notes. */
  totalsForAll?: true
  showsPrice(team: ReturnType<typeof useTeam>): boolean
  /** Returns the initial price of scanned goods. Without it, there is no button for scanning. */
  priceOf?(goods: GoodsLine, direction: Direction): string | undefined
  /** Decimals of quantities. */
  decimals: 2 | 4
  /** Lines show the goods' article number instead of their size or model (规格). */
  goodsHaveNumbers?: true
  isPrinted?: true
  /** Only members who can edit notes can also print and delete them. */
  onlyEditorsAct?: true
  /** Members can send the business partner a link to an outgoing note. */
  isForwarded?: true
}

/** How stock notes (入库单 and 出库单) differ between the app's products. */
const noteProducts: Readonly<Record<ProductIdIn<'goods'>, NoteProduct>> = {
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

export const noteFeatures = (projectId: string) => noteProducts[projectId as ProductIdIn<'goods'>]
