import type { ProductId } from '../../products/types'
import type { ProductWork } from './types'

const files = import.meta.glob<ProductWork>(['./*.ts', '!./index.ts', '!./types.ts', '!./*.test.ts'], {
  eager: true,
  import: 'default',
})

/**
 * What the server does for each product beside answering requests, by product id. Products without a file in this
 * folder need nothing else.
 */
export const productWork: Readonly<Partial<Record<ProductId, ProductWork>>> = Object.fromEntries(
  Object.entries(files).map(([file, work]) => [file.replace(/^\.\/|\.ts$/g, ''), work]),
)
