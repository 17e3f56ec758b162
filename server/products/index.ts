import type { ProductId } from '../../products/types'
import type { ProductWork } from './types'

const files = import.meta.glob<ProductWork>(['./*.ts', '!./index.ts', '!./types.ts', '!./*.test.ts'], {
  eager: true,
  import: 'default',
})

/**
 * Each product's first records for new teams, its daily reports, and the documents that people can comment on. Products
 * without a file in this folder have none of these.
 */
export const productWork: Readonly<Partial<Record<ProductId, ProductWork>>> = Object.fromEntries(
  Object.entries(files).map(([file, work]) => [file.replace(/^\.\/|\.ts$/g, ''), work]),
)
