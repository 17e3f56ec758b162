import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { miniProgramOf } from '../../external/customerService'

interface MenuEntry {
  name: string
  path: string
  /** The form for a new document. */
  addPath?: string
  type?: 'report'
}
interface MenuGroup {
  name: string
  children: readonly MenuEntry[]
}

/** The modules of the inventory that open in the app. Everything else is done on the computer. */
export const getPermitActMenuForWeb = query(anyMember, {}, async (): Promise<MenuGroup[]> => [
  {
    name: '销售',
    children: [
      { name: '报价单', path: '/jxc/quo/main' },
      // The members' shop is a mini program of its own.
      ...(miniProgramOf('jxcbuyer') ? [{ name: '网店', path: '/jxc/shop/main' }] : []),
    ],
  },
  // The app leaves it out, but takes a menu of one group for that of somebody without any rights.
  { name: '系统设置', children: [{ name: '基础资料', path: '/jxc/base/main' }] },
])
