import { copyText } from '@/app/phone/files'
import { openInMiniProgram } from '@/app/phone/wechat'
import { toast } from '@/app/shell/busy'

/**
 * Opens the mini program that tracks parcels. If there is none, copies the parcel's number, so that people can look it
 * up themselves.
 */
export async function trackParcel(expressNo: string) {
  const query = new URLSearchParams({ nu: expressNo, querysource: 'third_xcx' })
  if (await openInMiniProgram(`/pages/result/result?${query}`, 'parcels')) return
  toast((await copyText(expressNo)) ? '未配置物流查询，快递单号已复制' : '未配置物流查询')
}
