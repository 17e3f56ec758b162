import { invitationRoute, shareAddress } from '../../../rules/sharing'
import { view } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { qrCodePicture } from '../../codePicture'
import { settings } from '../../settings'

/** The picture that one scans to ask for a place in the team. */
export const getWxaCode = view(anyMember, {}, async ({ team }) =>
  qrCodePicture((settings.publicUrl || `http://localhost:${settings.port}`) + shareAddress(invitationRoute(team))),
)
