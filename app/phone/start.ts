import { App } from '@capacitor/app'
import { Keyboard } from '@capacitor/keyboard'
import { ScreenOrientation } from '@capacitor/screen-orientation'
import { SplashScreen } from '@capacitor/splash-screen'
import { CapacitorUpdater } from '@capgo/capacitor-updater'
import { watch } from 'vue'
import { loginPath } from '../shell/failures'
import { closeOverlay } from '../shell/overlays'
import { back, currentPage, homePath, open, stack, start } from '../shell/stack'
import { loadFile } from './http'
import { lockPersonalPages } from './lock'
import { isOnIphone, siteAddress } from './platform'

/** What a browser does by itself and the phone leaves to the app. */
export async function startOnPhone() {
  document.addEventListener('error', showFromServer, true)
  window.addEventListener('resize', keepFieldInSight)
  lockPersonalPages()
  await start()
  // An updated package that doesn't come this far is replaced by the one before.
  if (!currentPage()) return
  CapacitorUpdater.notifyAppReady()
  SplashScreen.hide({ fadeOutDuration: 0 })

  App.addListener('backButton', () => closeOverlay() || (isAtStart() ? App.minimizeApp() : back()))
  App.addListener('appUrlOpen', ({ url }) => openLink(url))
  // The row above the keyboard holds the key that puts it away: number pads have none.
  if (isOnIphone) Keyboard.setAccessoryBarVisible({ isVisible: true })
  // iPhones tell of the link that started the app like of any other.
  else openLink((await App.getLaunchUrl())?.url)

  const turn = (landscape: unknown) => ScreenOrientation.lock({ orientation: landscape ? 'landscape' : 'portrait' })
  watch(() => currentPage()?.meta.landscape, turn, { immediate: true })
}

/** At the home, or at the sign-in that stands in for it. */
const isAtStart = () => stack.length === 1 && [homePath, loginPath].includes(currentPage()!.path)

/** Opens the page above what the person is doing. Answers of other apps, such as WeChat, come as links too. */
function openLink(link?: string) {
  if (!link?.startsWith(`${siteAddress}/`)) return
  const { pathname, search, searchParams } = new URL(link)
  const route = pathname === homePath ? searchParams.get('goto') : pathname + search
  if (route) open(route)
}

/** The keyboard has come up and made the screen shorter. */
function keepFieldInSight() {
  const field = document.activeElement
  if (field?.matches('input, textarea, [contenteditable]')) field.scrollIntoView({ block: 'nearest' })
}

/** Pictures that a page names by their path alone are the server's, and don't travel with the app. */
async function showFromServer(event: Event) {
  const picture = event.target
  if (!(picture instanceof HTMLImageElement) || !picture.src.startsWith(`${window.location.origin}/`)) return
  event.stopPropagation()
  const path = picture.src.slice(window.location.origin.length)
  picture.src = await loadFile(path).then(URL.createObjectURL, () => siteAddress + path)
}
