import { invitationRoute, deepLinkPath } from '@/rules/sharing'
import type { SharedPage } from '../shell/page'
import { copyAndTell } from './files'
import { isIphone, isPhoneApp, siteAddress } from './platform'
import { shareMiniProgramCard } from './wechat'

/** Pages whose own address the products' mini programs expect. */
const opensDirectly =
  /^\/((filing|notice|star|workrept)\/|stock\/(stockout|user)|(acct|check|form|lend|proj|salary)\/user\/apply)/
/** Pages that mini programs open above their product's home page. */
const opensInProduct = /^\/(crm(?=\/lead\/createFromExternal)|stock)\//

/** Returns the path of a page in mini programs. Most pages open above the home page, so that people can go back. */
function miniProgramPath(route: string) {
  if (opensDirectly.test(route)) return route
  return deepLinkPath(route).replace('office', opensInProduct.exec(route)?.[1] ?? 'office')
}

/** Shares a page: in WeChat if possible, else with the system's share sheet, else by copying the link. */
export async function share(card: SharedPage) {
  const { title, route, address: url = siteAddress + deepLinkPath(route) } = card
  // Android sends a `title` only as the subject of emails. On iPhones, a text beside the link could hide apps that only
  // accept links.
  const message = isIphone ? { title, url } : { text: title, url }
  // Cancelling the share sheet rejects its promise, which is no failure.
  if (isPhoneApp) {
    if (await shareMiniProgramCard(card, miniProgramPath(route), url)) return
    const { Share } = await import('@capacitor/share')
    return Share.share(message).catch(() => undefined)
  }
  if ('share' in navigator) return navigator.share(message).catch(() => undefined)
  return copyAndTell(`${title}\n${url}`, '链接已复制，请粘贴发给好友')
}

interface Invitation {
  projectId: string
  teamId: string
  team: { userName?: string; teamName?: string }
}

/** Shares an invitation into the team, in the name of the signed-in member. */
export const shareInvitation = ({ projectId, teamId, team: { userName = '', teamName = '' } }: Invitation) =>
  share({
    title: `${userName}邀请您加入团队:${teamName}`,
    route: invitationRoute({ projectId, teamId }),
    picture: `/lanhe/${projectId}_invite.jpg`,
  })
