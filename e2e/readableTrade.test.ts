/*
 * Calls `testAccessibility` for the page group `trade` when it loads.
 */
import { testAccessibility } from './readable'

testAccessibility('trade')
