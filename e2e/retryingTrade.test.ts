/*
 * Calls `testRetry` from `./retrying` with `trade` when it loads.
 */
import { testRetry } from './retrying'

testRetry('trade')
