import { copy } from '@/app/phone/files'
import { openMiniProgram } from '@/app/phone/wechat'
import { toast } from '@/app/shell/busy'

/** Shows where a parcel is. Without the mini program for it, people look its number up themselves. */
export async function trackParcel(expressNo: string) {
  const query = new URLSearchParams({ nu: expressNo, querysource: 'third_xcx' })
  if (await openMiniProgram(`/pages/result/result?${query}`, 'parcels')) return
  toast((await copy(expressNo)) ? '未配置物流查询，快递单号已复制' : '未配置物流查询')
}
