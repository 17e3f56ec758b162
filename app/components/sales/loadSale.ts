import { request } from '@/app/utils/request'

/** Loads the sale for a page, by its id or, if the page was opened from a colleague's share card, by `saleGuid`. */
export const loadSale = ({ teamId = '', saleId = '', saleGuid }: Readonly<Record<string, string>>) =>
  saleGuid ? request('/vip/sale/getInfoByGuid', { teamId, saleGuid }) : request('/vip/sale/getInfo', { saleId })
