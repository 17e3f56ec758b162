import { now, today } from '@/rules/dates'
import { currentDay, currentTime } from '../utils/currentDay'
import { HandledError } from './handledError'
import { getOpenOverlays } from './overlays'
import { currentPage, refreshQuietly } from './stack'

const minute = 60_000

/** Refreshes the page on top when people come back to the app after a minute or more, and when a new day begins. */
export function refreshOnResume() {
  document.addEventListener('visibilitychange', refreshIfDue)
  // A window on a second screen stays visible while people work elsewhere.
  addEventListener('blur', () => (leftAt = Date.now()))
  addEventListener('focus', () => {
    lastVisible = Math.min(lastVisible, leftAt)
    focusedAt = Date.now()
    setTimeout(refreshIfDue, clickTime)
  })
  setInterval(refreshIfDue, 5000)
}

let lastVisible = Date.now()
/** When the window lost the focus, or when the page was refreshed since. */
let leftAt = Infinity
/** When the window last got the focus. */
let focusedAt = 0
/** Milliseconds after the focus until the click that has brought people back is usually over. */
const clickTime = 500
/**
 * Attempts left to refresh the page: two, because a phone that has just woken often has no connection yet. On a new
 * day, two more follow each minute until one succeeds.
 */
let triesLeft = 0
let triesSince = 0
let isRefreshing = false

async function refreshIfDue() {
  // People may come back by clicking a button in a list. If rows moved during the click, it would hit another one. The
  // selector `:active` finds whatever is being pressed.
  const isClicking = Date.now() - focusedAt < clickTime || document.querySelector(':active')
  if (document.hidden || isClicking) return
  const time = Date.now()
  const isNewDay = today() !== currentDay.value && time - triesSince > minute
  if (time - lastVisible > minute || isNewDay) [triesSince, triesLeft, leftAt] = [time, 2, time]
  lastVisible = time
  // If a sheet or dialog is open, the person may just be back from the camera that it has opened: refresh only after it
  // has closed.
  if (getOpenOverlays().length) return
  currentTime.value = now()
  // Refreshing a page without data, such as a blank form, sends no request. It would count as a success even without a
  // connection: wait until another page is on top.
  if (!triesLeft || isRefreshing || !currentPage()?.onShow.length) return
  triesLeft--
  isRefreshing = true
  const error = await refreshQuietly().catch((error: unknown) => error)
  isRefreshing = false
  if (error instanceof HandledError && error.reason === 'network') return
  triesLeft = 0
  currentDay.value = today()
}
