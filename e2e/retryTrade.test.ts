/*
 * Registers the test of `testRetry` for pages in the group `trade`.
 */
import { testRetry } from './retry'

testRetry('trade')
