/*
 * Calls `testAccessibility` for the page group `days` when it loads.
 */
import { testAccessibility } from './readable'

testAccessibility('days')
