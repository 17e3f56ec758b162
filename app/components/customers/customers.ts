import { pickFrom } from '@/app/utils/pickFrom'
import type { ObjOf } from '@/app/utils/request'

/** A registered customer (会员) of a store, or the record "散客", which stands for everybody else. */
export type Customer = ObjOf<'/vip/cus/getInfo'>

/** Opens a list of the store's customers and returns the chosen one. */
export const pickCustomer = () => pickFrom<Customer>('/vip/cus/pick')

export type Receiver = Pick<Customer, 'recManName' | 'recMobile' | 'recAddress'>

export const receiverText = ({ recManName, recMobile, recAddress }: Receiver) =>
  `姓名：${recManName || '无'}，电话：${recMobile || '无'}，地址：${recAddress || '无'}`
