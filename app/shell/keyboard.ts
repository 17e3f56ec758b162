import { rememberTapped } from './focus'
import './keyboard.css'
import { closeOverlay, getOpenOverlays, getTopLayer } from './overlays'
import { isCovering } from './tappedPlace'

/** Controls that Vant draws without a `button`: browsers send them no click when a key is pressed. */
const drawnControls = ['button', 'tab', 'switch', 'checkbox', 'radio', 'menuitem']
  .map((role) => `[role=${role}]:not(button)`)
  .concat('input[readonly]')
  .join()

/**
 * Whether a key acts like a tap on the control that has the focus. In texts, Enter and Space are typed; elsewhere, Space
 * scrolls the page.
 */
function isPress({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent) {
  // Shortcuts aren't for the control: Ctrl+Space turns Chinese input on and off.
  if (ctrlKey || altKey || metaKey) return false
  const part = target as Element
  // Enter in a line of text sends the form, and on one of Vant's dialogs, it agrees.
  if (key === 'Enter') return part.matches(`button, a, input, .van-dialog, ${drawnControls}`)
  return key === ' ' && part.matches(`button, input:not(:read-write), ${drawnControls}`)
}

/** Lets people do with a keyboard what Vant's components only do when they are tapped. */
export function supportKeyboard() {
  const { classList } = document.documentElement
  document.addEventListener('pointerdown', () => classList.remove('uses-keys'), true)
  const heedKey = (event: KeyboardEvent) => {
    // Keyboards on the screen have no Tab.
    if (event.key === 'Tab') classList.add('uses-keys')
    if (!handle(event)) return
    event.preventDefault()
    event.stopPropagation()
  }
  // Vant takes the focus away from read-only fields, such as those that open a search page. On phones, that hides the
  // text cursor.
  const keepFocus = (event: FocusEvent) => {
    if (classList.contains('uses-keys') && (event.target as Element).matches('input[readonly]')) event.stopPropagation()
  }
  document.addEventListener('focus', keepFocus, true)
  // Precedes the components' own listeners.
  document.addEventListener('keydown', heedKey, true)
  for (const type of ['focusin', 'focusout'] as const) document.addEventListener(type, followFocusInRow)
  // Tab would otherwise lead from a sheet to the page under it.
  document.addEventListener('keyup', ({ key }) => key === 'Tab' && focusSheetOver(document.activeElement!))
}

/** Whether the previous key was Enter or Space on a control. */
let hasJustPressed = false

/** When a character was last typed, on the clock of events' `timeStamp`. */
let typedAt = -Infinity

/** Milliseconds between two keys, at most, if a scanner types them. People are slower. */
const scannerPause = 100

/** Does what a key is for. Returns false if that is left to the browser. */
function handle(event: KeyboardEvent) {
  const { key, repeat, timeStamp } = event
  const part = event.target as HTMLElement
  // Goods scanned too early mustn't answer a question, or close a message that nobody has read.
  const isScanned = timeStamp - typedAt < scannerPause && !part.matches(':read-write')
  // Space counts only within a code: people press it quickly, too, such as on “+”.
  if (key.length === 1 && (key !== ' ' || isScanned) && !repeat) typedAt = timeStamp
  // Only people move the focus before they press Enter.
  if (key === 'Tab') typedAt = -Infinity
  if (isScanned && (key === 'Enter' || key === ' ')) return true
  // If a code is scanned into a price, the scanner's Enter must not confirm it: nobody would notice "2.51001". People take
  // longer than 30 ms between a digit and Enter.
  if (key === 'Enter' && part.matches('[inputmode=decimal]') && timeStamp - typedAt < 30) return true
  // Tab would lead to the fields of a form that waits for its uploads, and they must stay as they are.
  if (key === 'Tab' && document.querySelector('.van-toast--unclickable .cancel-area')) return true
  const isClick = isPress(event)
  // In a text field, words may have arrived between two presses without any key, such as by voice.
  const isSecondPress = isClick && hasJustPressed && !part.matches(':read-write')
  hasJustPressed = isClick
  if (isClick || (key === 'Escape' && !part.matches(':read-write:not(.typed-date)'))) {
    // While the app is saving, its toast keeps taps from the page, but not keys.
    if (repeat || (document.body.matches('.van-toast--unclickable') && !part.closest('.over-toast'))) return true
    // If Enter is pressed twice, the second press mustn't agree to a dialog that nobody has read, or reopen the sheet that
    // the first press has closed.
    if (isCovering() && (isSecondPress || part.matches('.van-dialog, .van-dialog button'))) return true
    if (!isClick) cancel()
    else if (!focusSheetOver(part)) {
      if (!part.matches(drawnControls)) return false
      rememberTapped(part)
      part.click()
    }
    return true
  }
  if (part.matches('.van-tab') && /^Arrow(Left|Right)$/.test(key)) {
    const next = key === 'ArrowLeft' ? part.previousElementSibling : part.nextElementSibling
    if (next instanceof HTMLElement) next.focus()
    return true
  }
  // The focused element may have vanished, such as a row of a reloaded list. Keys must still scroll the page. Tab goes
  // on from where the row was.
  if (part === document.body && key !== 'Tab') getTopLayer()?.focus({ preventScroll: true })
  return false
}

/** Closes what lies on top. Dialogs with a text field stay open: Esc would delete what was typed there. */
function cancel() {
  const dialog = getOpenOverlays().at(-1)
  if (!dialog?.matches('.van-dialog')) closeOverlay()
  else if (!dialog.querySelector(':read-write'))
    dialog.querySelector<HTMLElement>('.van-dialog__footer button')!.click()
}

/** If a sheet covers this part of the page, focuses the sheet and returns true. */
function focusSheetOver(part: Element) {
  const sheet = getOpenOverlays().at(-1)
  if (!sheet?.matches('.van-popup') || part === document.body || sheet.contains(part)) return false
  sheet.focus({ preventScroll: true })
  return true
}

/**
 * Moves a row sideways while a button beyond its edge has the focus. Browsers never move it back, and after a dialog, the
 * focus returns without scrolling.
 */
function followFocusInRow({ type, target }: FocusEvent) {
  const row = (target as Element).closest('.van-swipe-cell')
  if (!row) return
  if (type === 'focusout') row.scrollLeft = 0
  // After a tap, the row closes by itself.
  else if (document.querySelector('.uses-keys') && (target as Element).closest('.van-swipe-cell__right'))
    row.scrollLeft = row.scrollWidth
}
