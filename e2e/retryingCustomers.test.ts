/*
 * Calls `testRetry` from `./retrying` with `customers` when it loads.
 */
import { testRetry } from './retrying'

testRetry('customers')
