/*
 * Binds a CRM team to an inventory team, ends that link, and lists what the inventory team sold to
 * a customer. Binding takes two calls: `sendSmsForBind` sends a code for a team and mobile number,
 * and `updateJxc` takes the same two values with that code.
 */
import { outsideTransaction, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember, signedIn } from '../../calls/guards'
import { bindOtherTeam, sendBindingCode } from '../../domain/crm/boundTeams'
import { unlinkOtherInventories, pageOfInventorySales } from '../../domain/jxc/customers'
import { changeSettings } from '../../domain/teamRecord'

const other = { jxcTeamId: fields.chosenId('请输入团队ID'), mobile: fields.mobile }

export const sendSmsForBind = outsideTransaction(
  signedIn,
  other,
  ({ inDatabase, call }, { jxcTeamId: teamId, mobile }) =>
    sendBindingCode(inDatabase, call, { projectId: 'jxc', teamId, mobile }),
)

export const updateJxc = outsideTransaction(
  administrator,
  { ...other, code: fields.requiredText('验证码', 10) },
  async ({ inDatabase, call, team }, { jxcTeamId: teamId, mobile, code }) => {
    const other = { setting: 'jxcTeamId', projectId: 'jxc', teamId, mobile, code } as const
    const bound = await bindOtherTeam(inDatabase, call, team, other)
    // Comes after the binding: if `bindOtherTeam` throws, customers keep the links that they have.
    await inDatabase((db) => unlinkOtherInventories(db, team, teamId))
    return bound
  },
)

export const setUnBind = overwrite(administrator, {}, async ({ db, team }) => {
  // An empty text stands for no bound team.
  await changeSettings(db, team, { jxcTeamId: '' })
  return saved(null, '解绑成功')
})

const sold = { cusId: fields.id, ...fields.paging }

/** Orders that the bound inventory team has for a customer. `cusId` is the customer's id in that team. */
export const getSoListWithItem = query(anyMember, sold, async ({ db, ...membership }, asked) => {
  // 'so' asks for orders, and 'sd' below for deliveries. `soTaxAmt` appears twice in the reply: in
  // a row it is the order's amount, beside the list the sum.
  const { sales, sum } = await pageOfInventorySales(db, membership, 'so', asked)
  return {
    list: sales.map(({ docNo, docDate, taxAmt }) => ({ soNo: docNo, soDate: docDate, soTaxAmt: taxAmt })),
    soTaxAmt: sum,
  }
})

/** Deliveries that the bound inventory team has for a customer. `cusId` is the customer's id in that team. */
export const getSdListWithItem = query(anyMember, sold, async ({ db, ...membership }, asked) => {
  const { sales, sum } = await pageOfInventorySales(db, membership, 'sd', asked)
  return {
    list: sales.map(({ docNo, docDate, taxAmt }) => ({ sdNo: docNo, sdDate: docDate, sdTaxAmt: taxAmt })),
    sdTaxAmt: sum,
  }
})
