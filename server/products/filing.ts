/*
 * Passes on `addSampleFiles` as this product's only entry.
 */
import { addSampleFiles } from '../demo/filing'
import type { ProductWork } from './types'

export default { addSampleRecords: addSampleFiles } satisfies ProductWork
