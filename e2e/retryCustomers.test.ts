/*
 * Registers the test of `testRetry` for pages in the group `customers`.
 */
import { testRetry } from './retry'

testRetry('customers')
