import type { RecordLine } from '@/app/components/records/recordLine'
import { whileBusy } from '@/app/shell/busy'
import { request, type ObjOf } from '@/app/utils/request'
import type { useTeam } from '@/app/utils/useTeam'
import { formatMoney } from '@/rules/numbers'

type Quotation = ObjOf<'/jxc/quo/getInfo'>
type Approvable = Pick<Quotation, 'quoId' | 'ifApprove'>

/** The member's rights for a quotation. If the team approves its documents, an approved one can't be changed. */
export function quotationPermissions(team: ReturnType<typeof useTeam>, { ifApprove }: Approvable) {
  const needsApproval = team.isOn('ifEnableApproveDoc')
  const isOpen = !needsApproval || ifApprove === 'N'
  return {
    approval: needsApproval && team.has({ permit: 'quo_approve' }) && (ifApprove === 'Y' ? '取消审批' : '审批'),
    mayEdit: isOpen && team.has({ permit: 'quo_edit' }),
    mayRemove: isOpen && team.has({ permit: 'quo_del' }),
  }
}

/** Approves a quotation, or withdraws the approval. */
export const toggleApproval = ({ quoId, ifApprove }: Approvable) =>
  ifApprove === 'Y'
    ? whileBusy('取消审批中...', () => request('/jxc/quo/unApprove', { quoIds: quoId }))
    : whileBusy('审批中...', () => request('/jxc/quo/approve', { quoIds: quoId }))

/** Page for editing quotations. The app lacks it, so `openModule` tells people to use a computer. */
export const quotationEditorLink = { name: '报价单', path: '/jxc/quo/edit' }

export const quotedToRecordLine = (line: ObjOf<'/jxc/quo/getInfoByGuid'>['itemList'][number]): RecordLine => ({
  name: line.prodName,
  text: `数量:${line.qty}${line.unit} 单价:${line.taxPrice}`,
  note: [line.prodSpec && `规格:${line.prodSpec}`, line.remark && `备注:${line.remark}`].filter(Boolean).join(' '),
  end: formatMoney(line.taxAmt),
  picture: line.img,
  smallPicture: line.img,
})
