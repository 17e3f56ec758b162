import { addSampleFiles } from '../demo/cabinet'
import type { ProductWork } from './types'

export default { addSampleRecords: addSampleFiles } satisfies ProductWork
