import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { miniProgramOriginalIdOf } from '../../external/customerService'

interface MenuEntry {
  name: string
  path: string
  /** Page with the form for a new document. */
  addPath?: string
  type?: 'report'
}
interface MenuGroup {
  name: string
  children: readonly MenuEntry[]
}

/** Menu of the inventory modules that open in the app. All other inventory work is done on a computer. */
export const getPermitActMenuForWeb = query(anyMember, {}, async (): Promise<MenuGroup[]> => [
  {
    name: '销售',
    children: [
      { name: '报价单', path: '/jxc/quo/main' },
      // The shop is a mini program of its own. Without its id in the settings, the app couldn't open it.
      ...(miniProgramOriginalIdOf('jxcbuyer') ? [{ name: '网店', path: '/jxc/shop/main' }] : []),
    ],
  },
  // The app doesn't show this group. But if the menu had only one group, the app would think that the member has no
  // rights.
  { name: '系统设置', children: [{ name: '基础资料', path: '/jxc/base/main' }] },
])
