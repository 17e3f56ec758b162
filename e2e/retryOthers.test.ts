/*
 * Registers the test of `testRetry` for pages in the group `others`.
 */
import { testRetry } from './retry'

testRetry('others')
