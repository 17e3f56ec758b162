/*
 * Calls `testAccessibility` for the page group `customers` when it loads.
 */
import { testAccessibility } from './readable'

testAccessibility('customers')
