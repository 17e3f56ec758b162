import { and, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { invitationRoute, deepLinkPath } from '../../../rules/sharing'
import { Answer, outsideTransaction, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyone, anyoneWithTeamLink, signedIn, type Team } from '../../calls/guards'
import { Refusal, refuse } from '../../calls/refusal'
import { qrCodeResponse } from '../../pictures/codes'
import { readMobile, shopCodePicture } from '../../external/wechat'
import { settings } from '../../settings'
import { recordProof } from '../../domain/mobileProof'
import { team as teams } from '../../tables/teams'

/**
 * The page that the QR code opens: `page` is its path, `url` its query string, which begins with "?". Without `page`,
 * `url` also contains the path within the team's product, such as "rec/main?formId=1".
 */
const opened = {
  page: v.optional(v.pipe(v.string(), v.regex(/^([\w]+\/[\w/]+)?$/, '页面不正确')), ''),
  url: v.optional(v.pipe(v.string(), v.regex(/^([\w/]*\?.*)?$/, '地址不正确')), ''),
}

/**
 * Limit for the whole address in a QR code; those of the app have about 150 characters. Drawing much longer ones takes so
 * much time that a stranger could keep the server busy.
 */
const longestAddress = 500

/** Returns the route of the page that the QR code opens, or false if none is named. `url` alone lacks the team's id. */
function routeOf({ projectId, teamId }: Team, page: string, url: string) {
  if (page) return `/${page}${url}`
  return /^\w/.test(url) && `/${projectId}/${url}&teamId=${teamId}`
}

/**
 * QR code to join the team, to open one of its pages (type "url"), or to enter its members' shop (type "vipBuyer").
 * Other programs download it without a session. Only the shop's code needs one, because each request calls WeChat.
 */
export const getWxaCode = view(
  anyone,
  { teamId: fields.id, type: fields.text('类型'), ...opened },
  async ({ db, call }, { teamId, type, page, url }) => {
    const [team] = await db
      .select()
      .from(teams)
      .where(and(eq(teams.teamId, teamId), eq(teams.ifValue, 'Y')))
    if (!team) throw new Refusal('noTeam')
    if (type === 'vipBuyer') {
      if (!call.userId) throw new Refusal('sessionTimeout')
      // Keeps visitors with the demo account from calling WeChat in the name of a real shop.
      await anyoneWithTeamLink.admit(db, call, { teamId })
      const code = await shopCodePicture(teamId)
      return new Response(code.bytes, { headers: { 'content-type': code.type } })
    }
    const route = (type === 'url' && routeOf(team, page, url)) || invitationRoute(team)
    const address = (settings.publicUrl || `http://localhost:${settings.port}`) + deepLinkPath(route)
    if (address.length > longestAddress) refuse('地址太长')
    return qrCodeResponse(address)
  },
)

/** Phone number that the person has shared with the company's mini program. `updateMobile` can then bind it. */
export const getMobile = outsideTransaction(
  signedIn,
  {
    code: fields.requiredText('微信登录凭证', 200),
    encryptedData: fields.requiredText('加密数据', 5000),
    iv: fields.requiredText('加密向量', 100),
  },
  async ({ inDatabase, userId, call }, allowed) => {
    const mobile = await readMobile(allowed, call.address)
    await inDatabase((db) => recordProof(db, userId, mobile))
    return new Answer(null, '', { mobile })
  },
)
