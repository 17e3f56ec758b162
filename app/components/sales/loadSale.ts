import { request } from '@/app/utils/request'

/** The sale that a page was opened for: from a list by its id, from a card that a colleague sent by its `saleGuid`. */
export const loadSale = ({ teamId = '', saleId = '', saleGuid }: Readonly<Record<string, string>>) =>
  saleGuid ? request('/vip/sale/getInfoByGuid', { teamId, saleGuid }) : request('/vip/sale/getInfo', { saleId })
