/*
 * Calls `testRetry` from `./retrying` with `others` when it loads.
 */
import { testRetry } from './retrying'

testRetry('others')
