import { App } from '@capacitor/app'
import { Keyboard } from '@capacitor/keyboard'
import { ScreenOrientation } from '@capacitor/screen-orientation'
import { SplashScreen } from '@capacitor/splash-screen'
import { CapacitorUpdater } from '@capgo/capacitor-updater'
import { watch, type App as VueApp } from 'vue'
import { loginPath } from '../shell/failures'
import { closeQuestions } from '../shell/dialogs'
import { closeOverlay } from '../shell/overlays'
import { hasFailures, retryFailed } from '../shell/page'
import { back, currentPage, homePath, open, stack, start } from '../shell/stack'
import { pause } from '../utils/pause'
import { newestState } from '../utils/seen'
import { loadFile } from './http'
import { autoLockPersonalPages } from './lock'
import { isIphoneApp, siteAddress } from './platform'
import { bringBackUnsavedPages } from './unsavedPages'

/** Starts the phone app, and does what browsers do by themselves, such as going back and opening links. */
export async function startPhoneApp(app: VueApp) {
  document.addEventListener('error', showFromServer, true)
  window.addEventListener('resize', keepFieldInSight)
  autoLockPersonalPages()
  // An iPhone that has only reloaded the app still has its history.
  if (!history.state.pageKey) bringBackUnsavedPages()
  await start(app)
  // If no page has opened, the latest update is broken. Without `notifyAppReady`, the phone goes back to the previous
  // version.
  if (!currentPage()) return
  CapacitorUpdater.notifyAppReady()
  SplashScreen.hide({ fadeOutDuration: 0 })

  App.addListener('backButton', () => closeOverlay() || (isAtStart() ? App.minimizeApp() : back()))
  // Also reports the link that started the app.
  App.addListener('appUrlOpen', ({ url }) => openLink(url))
  App.addListener('appStateChange', ({ isActive }) => isActive && retryFirstPage())
  // iPhones' number pads have no button that closes them. The bar above the keyboard has one.
  if (isIphoneApp) Keyboard.setAccessoryBarVisible({ isVisible: true })

  const turn = (landscape: unknown) => ScreenOrientation.lock({ orientation: landscape ? 'landscape' : 'portrait' })
  watch(() => currentPage()?.meta.landscape, turn, { immediate: true })
}

/** Whether the home page, or the sign-in page that replaces it, is the only open page. */
const isAtStart = () => stack.length === 1 && [homePath, loginPath].includes(currentPage()!.path)

/**
 * Repeats what has failed on the page, unless the server has already sent data since the app started. In China, iPhones
 * refuse all requests of a new app until the person has allowed it to use the network.
 */
async function retryFirstPage() {
  // The first request may fail only after the person has allowed the network, and the connection may come later still.
  for (let tries = 10; tries && !newestState(); tries--) {
    await pause(500)
    // Without a connection, the person would be told a second time that there is none.
    if (hasFailures(currentPage()!) && (await isServerThere())) return retryFailed(currentPage()!)
  }
}

const isServerThere = () =>
  loadFile('/icon.svg').then(
    () => true,
    () => false,
  )

/**
 * Opens the page to which a link from another app leads. Ignores links that lead to no page, such as those by which WeChat
 * reports that the person has signed in or shared a page. On iPhones, these also begin with the server's address.
 */
async function openLink(link: string) {
  if (!link.startsWith(`${siteAddress}/`)) return
  const { pathname, search, searchParams } = new URL(link)
  const route = pathname === homePath ? searchParams.get('goto') : pathname + search
  if (route && (await open(route))) closeQuestions()
}

/** Scrolls to the field being typed in when the keyboard makes the screen shorter. */
function keepFieldInSight() {
  const field = document.activeElement
  if (field?.matches('input, textarea, [contenteditable]')) field.scrollIntoView({ block: 'nearest' })
}

/**
 * Loads a picture from the server after it has failed to load: if its address is only a path, the phone looks for it
 * among the app's own files.
 */
async function showFromServer(event: Event) {
  const picture = event.target
  if (!(picture instanceof HTMLImageElement) || !picture.src.startsWith(`${window.location.origin}/`)) return
  event.stopPropagation()
  const path = picture.src.slice(window.location.origin.length)
  picture.src = await loadFile(path).then(URL.createObjectURL, () => siteAddress + path)
}
