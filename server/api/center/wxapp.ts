import * as v from 'valibot'
import { invitationRoute, shareAddress } from '../../../rules/sharing'
import { Answer, outsideTransaction, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyoneWithTeamLink, signedIn } from '../../calls/guards'
import { qrCodePicture } from '../../pictures/codes'
import { readMobile, shopCode } from '../../external/wechat'
import { settings } from '../../settings'
import { noteProof } from '../../domain/mobileProof'

/** One of the team's pages, with what its address tells it. */
const opened = {
  page: v.optional(v.pipe(v.string(), v.regex(/^([\w]+\/[\w/]+)?$/, '页面不正确')), ''),
  url: v.optional(v.pipe(v.string(), v.maxLength(500, '地址太长'), v.regex(/^(\?.*)?$/, '地址不正确')), ''),
}

/**
 * The picture that one scans to ask for a place in the team, to open a page of it (type "url") or, of type "vipBuyer",
 * to enter its members' shop. Whoever has the link to a form of the team may hand it on.
 */
export const getWxaCode = view(
  anyoneWithTeamLink,
  { type: fields.text('类型'), ...opened },
  async ({ team }, { type, page, url }) => {
    if (type === 'vipBuyer') {
      const code = await shopCode(team.teamId)
      return new Response(code.bytes, { headers: { 'content-type': code.type } })
    }
    const route = type === 'url' && page ? `/${page}${url}` : invitationRoute(team)
    return qrCodePicture((settings.publicUrl || `http://localhost:${settings.port}`) + shareAddress(route))
  },
)

/** The phone number that somebody has allowed the company's mini program to know. Binding it is a call of its own. */
export const getMobile = outsideTransaction(
  signedIn,
  {
    code: fields.requiredText('微信登录凭证', 200),
    encryptedData: fields.requiredText('加密数据', 5000),
    iv: fields.requiredText('加密向量', 100),
  },
  async ({ inDatabase, userId }, allowed) => {
    const mobile = await readMobile(allowed)
    await inDatabase((db) => noteProof(db, userId, mobile))
    return new Answer(null, '', { mobile })
  },
)
