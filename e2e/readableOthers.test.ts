/*
 * Calls `testAccessibility` for the page group `others` when it loads.
 */
import { testAccessibility } from './readable'

testAccessibility('others')
