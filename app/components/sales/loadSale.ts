import { request } from '@/app/utils/request'

/** Loads the sale that a page shows: by its id or, if a colleague has shared the page, by `saleGuid`. */
export const loadSale = ({ teamId = '', saleId = '', saleGuid }: Readonly<Record<string, string>>) =>
  saleGuid ? request('/vip/sale/getInfoByGuid', { teamId, saleGuid }) : request('/vip/sale/getInfo', { saleId })
