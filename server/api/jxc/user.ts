import { query } from '../../calls/endpoint'
import { anyMember, isSupervisor } from '../../calls/guards'
import { permitsOf } from '../../calls/permits'
import { miniProgramOf } from '../../outside/customerService'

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

/** The modules of the inventory for this member. Most of them open on the computer alone. */
export const getPermitActMenuForWeb = query(anyMember, {}, async (membership): Promise<MenuGroup[]> => {
  const mayQuote = permitsOf(membership).includes('quo_edit')
  return [
    {
      name: '销售',
      children: [
        { name: '报价单', path: '/jxc/quo/main', ...(mayQuote && { addPath: '/jxc/quo/edit' }) },
        { name: '销售订单', path: '/jxc/so/main', addPath: '/jxc/so/edit' },
        { name: '销售出库', path: '/jxc/sd/main', addPath: '/jxc/sd/edit' },
        { name: '客户', path: '/jxc/cus/main' },
        // The members' shop is a mini program of its own.
        ...(miniProgramOf('jxcbuyer') ? [{ name: '网店', path: '/jxc/shop/main' }] : []),
        { name: '客户销售统计', path: '/jxc/report/cusSale', type: 'report' },
        { name: '商品销售统计', path: '/jxc/report/prodSale', type: 'report' },
        { name: '业务员销售统计', path: '/jxc/report/salesSale', type: 'report' },
      ],
    },
    {
      name: '采购',
      children: [
        { name: '采购订单', path: '/jxc/po/main', addPath: '/jxc/po/edit' },
        { name: '采购入库', path: '/jxc/pr/main', addPath: '/jxc/pr/edit' },
        { name: '供应商', path: '/jxc/supplier/main' },
        { name: '供应商采购统计', path: '/jxc/report/supplierBuy', type: 'report' },
        { name: '商品采购统计', path: '/jxc/report/prodBuy', type: 'report' },
      ],
    },
    {
      name: '库存',
      children: [
        { name: '商品', path: '/jxc/prod/main' },
        { name: '库存盘点', path: '/jxc/stocktake/main', addPath: '/jxc/stocktake/edit' },
        { name: '库存余额表', path: '/jxc/report/stock', type: 'report' },
        { name: '商品收发明细', path: '/jxc/report/stockRec', type: 'report' },
      ],
    },
    ...(isSupervisor(membership)
      ? [{ name: '系统设置', children: [{ name: '基础资料', path: '/jxc/base/main' }] }]
      : []),
  ]
})
