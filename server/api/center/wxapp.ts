import { invitationRoute, shareAddress } from '../../../rules/sharing'
import { view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { qrCodePicture } from '../../codePicture'
import { shopCode } from '../../outside/wechat'
import { settings } from '../../settings'

/** The picture that one scans to ask for a place in the team or, of type "vipBuyer", to enter its members' shop. */
export const getWxaCode = view(anyMember, { type: fields.text('类型') }, async ({ team }, { type }) => {
  if (type === 'vipBuyer') {
    const code = await shopCode(team.teamId)
    return new Response(code.bytes, { headers: { 'content-type': code.type } })
  }
  return qrCodePicture(
    (settings.publicUrl || `http://localhost:${settings.port}`) + shareAddress(invitationRoute(team)),
  )
})
