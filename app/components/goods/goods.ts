import type { Privilege } from '@/products'
import type { ObjOf } from '@/app/utils/request'
import type { CartLine } from './cart'

/** Goods as lists show them. */
export type Goods = ObjOf<'/stock/prod/getList'>['list'][number]

/** Goods on a document. */
export type GoodsLine = CartLine & Pick<Goods, 'prodId' | 'prodName'> & Partial<Goods>

/** Whoever changes a team's goods also keeps their categories and units. */
export const goodsEditor = (projectId: string): Privilege =>
  projectId === 'lend' ? 'supervisor' : { permit: 'prod_edit' }
