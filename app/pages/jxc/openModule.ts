import { openInMiniProgram } from '@/app/phone/wechat'
import { tell } from '@/app/shell/dialogs'
import { hasPage, open } from '@/app/shell/stack'
import { shopEntryName, type Module } from './menu'

/** Opens a module, or says that it is available only on computers, as most are. */
export function openModule({ name, path }: Module, teamId: string) {
  if (name === shopEntryName) return openInMiniProgram(`/jxcbuyer/home/main?teamId=${teamId}`)
  if (hasPage(path)) return open(path, { teamId })
  return tell('此模块正在完善中... 请先在电脑端访问')
}
