import { eq } from 'drizzle-orm'
import { formatUpToFourDecimals } from '../../../rules/numbers'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
import { lend } from '../../tables/lend'
import { otherMemberIdsAmong, otherSupervisorIds } from '../members'
import { reasonText, withQuantity } from '../noticeTexts'
import { linesOf, selectRequests } from './requests'

/** Notifies the supervisors of a new request, or its applicant of the decision. */
export async function notifyOfRequest(db: Database, membership: Membership, lendId: string) {
  const [found] = await selectRequests(db, eq(lend.lendId, lendId))
  const { teamId, lendUserId, lendUserName, lendStatus, ifNeedReturn, approveRemark } = found!
  const kind = ifNeedReturn === 'Y' ? '借用' : '领用'
  const goods = namesOf(await linesOf(db, lendId))
  const page = `/lend/lend/info?lendId=${lendId}&teamId=${teamId}`
  if (lendStatus === '待审批') {
    const text = `${lendUserName}的${kind}申请等待您审批：${goods}`
    return notify(db, await otherSupervisorIds(db, membership), { text, page })
  }
  const text =
    lendStatus === '已拒绝'
      ? `您的${kind}申请已拒绝：${goods}${reasonText(approveRemark)}`
      : `您的${kind}申请已通过：${goods}`
  return notify(db, await otherMemberIdsAmong(db, membership, [lendUserId]), { text, page })
}

/**
 * The goods of a request in words, such as "电钻2把、砂纸10张". Of more than three, it names the first three and adds "等5种物品"
 * (5 kinds of goods in all).
 */
function namesOf(lines: Awaited<ReturnType<typeof linesOf>>) {
  // Approvers set the quantity to 0 if they don't give out the goods.
  const given = lines.filter(({ lendQty }) => lendQty !== '0')
  const first = given
    .slice(0, 3)
    .map(({ prodName, lendQty, unit }) => withQuantity(prodName, formatUpToFourDecimals(lendQty) + unit))
  return first.join('、') + (given.length > 3 ? `等${given.length}种物品` : '')
}
