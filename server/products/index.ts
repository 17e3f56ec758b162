import type { ProjectId } from '../../products/types'
import type { ProductWork } from './types'

const files = import.meta.glob<ProductWork>(['./*.ts', '!./index.ts', '!./types.ts', '!./*.test.ts'], {
  eager: true,
  import: 'default',
})

/** By product. One without a file here has no work beside its calls. */
export const productWork: Readonly<Partial<Record<ProjectId, ProductWork>>> = Object.fromEntries(
  Object.entries(files).map(([file, work]) => [file.replace(/^\.\/|\.ts$/g, ''), work]),
)
