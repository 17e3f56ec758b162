import { pickFrom } from '@/app/utils/pickFrom'
import type { ObjOf } from '@/app/utils/request'

/** One whom the store knows by name and card. */
export type Customer = ObjOf<'/vip/cus/getInfo'>

/** Lets the person choose one of the store's members. */
export const pickCustomer = () => pickFrom<Customer>('/vip/cus/pick')

export type Receiver = Pick<Customer, 'recManName' | 'recMobile' | 'recAddress'>

export const receiverText = ({ recManName, recMobile, recAddress }: Receiver) =>
  `姓名：${recManName || '无'}，电话：${recMobile || '无'}，地址：${recAddress || '无'}`
