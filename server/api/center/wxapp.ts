import * as v from 'valibot'
import { invitationRoute, shareAddress } from '../../../rules/sharing'
import { view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { invited } from '../../calls/guards'
import { qrCodePicture } from '../../codePicture'
import { shopCode } from '../../outside/wechat'
import { settings } from '../../settings'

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
  invited,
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
