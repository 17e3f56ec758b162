/*
 * Calls `testRetry` from `./retrying` with `days` when it loads.
 */
import { testRetry } from './retrying'

testRetry('days')
