/*
 * Registers the test of `testRetry` for pages in the group `days`.
 */
import { testRetry } from './retry'

testRetry('days')
