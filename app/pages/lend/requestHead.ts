import type { ObjOf } from '@/app/utils/request'

/** Head of a request: number, status, applicant and dates. */
export const lendingSummary = (request: ObjOf<'/lend/lend/getInfo'>) => ({
  'No:': request.lendNo,
  状态: request.lendStatus,
  申请人: request.lendUserName,
  ...(request.ifNeedReturn === 'Y' && { 使用日期: `${request.startDate}~${request.endDate || '不限'}` }),
  备注: request.ifForceFinish === 'Y' ? `强制归还 ${request.remark}` : request.remark,
})
