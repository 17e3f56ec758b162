import './contrast.css'
import { moveFocus } from './focus'
import { supportKeyboard } from './keyboard'

/** Supports keyboards, screen readers and contrast themes. */
export function makeAccessible() {
  moveFocus()
  supportKeyboard()
}
