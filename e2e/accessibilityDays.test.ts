/*
 * Checks the pages of the group `days`; vitest can run it beside the other groups.
 */
import { testAccessibility } from './accessibility'

testAccessibility('days')
