/*
 * Checks the pages of the group `customers`, with a server and browser of its own.
 */
import { testAccessibility } from './accessibility'

testAccessibility('customers')
