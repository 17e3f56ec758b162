import type { ObjOf } from '@/app/utils/request'
import type { CartLine } from './cart'

/** Goods as lists show them. */
export type Goods = ObjOf<'/stock/prod/getList'>['list'][number]

/** Goods on a document. */
export type GoodsLine = CartLine & Pick<Goods, 'prodId' | 'prodName'> & Partial<Goods>
