/*
 * Checks the pages of the group `others`, on its own copy of the sample company.
 */
import { testAccessibility } from './accessibility'

testAccessibility('others')
