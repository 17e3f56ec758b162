/*
 * Checks the pages of the group `trade`; records that it adds don't reach the other groups.
 */
import { testAccessibility } from './accessibility'

testAccessibility('trade')
