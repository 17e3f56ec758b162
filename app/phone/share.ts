import { invitationRoute, shareAddress } from '@/rules/sharing'
import { toast } from '../shell/busy'
import { tell } from '../shell/dialogs'
import { copy } from './files'
import { isPhoneApp, siteAddress } from './platform'
import { sendCard } from './wechat'

/** A page that is handed to somebody else. */
export interface Card {
  title: string
  /** The page, with its query. */
  route: string
  /** The path of what a card in WeChat shows; the product's own picture when left out. */
  picture?: string
  /** Where people without the app read it; the page itself when left out. */
  address?: string
}

/** Sends a card in WeChat or opens the share sheet; where there is neither, the link is copied. */
export async function share(card: Card) {
  const { title, route, address: url = siteAddress + shareAddress(route) } = card
  // People may change their mind in the sheet; nobody waits for the outcome.
  if (isPhoneApp) {
    if (await sendCard(card, url)) return
    const { Share } = await import('@capacitor/share')
    return Share.share({ title, url }).catch(() => undefined)
  }
  if ('share' in navigator) return navigator.share({ title, url }).catch(() => undefined)
  if (await copy(`${title}\n${url}`)) toast('链接已复制，请粘贴发给好友')
  else tell(url, { title })
}

interface Invitation {
  projectId: string
  teamId: string
  team: { userName?: string; teamName?: string }
}

/** Invites into the team, in the name of the member on this phone. */
export const invite = ({ projectId, teamId, team: { userName = '', teamName = '' } }: Invitation) =>
  share({
    title: `${userName}邀请您加入团队:${teamName}`,
    route: invitationRoute({ projectId, teamId }),
    picture: `/lanhe/${projectId}_invite.jpg`,
  })
