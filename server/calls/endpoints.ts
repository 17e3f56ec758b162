import { products } from '../../products'
import { families } from '../../products/families'
import type { ProductId } from '../../products/types'
import type { Endpoint } from './endpoint'

type ApiFile = Record<string, Endpoint | Record<string, Endpoint>>

const files = import.meta.glob<ApiFile>(['../api/**/*.ts', '!../api/**/*.test.ts'], { eager: true })

export interface FoundEndpoint {
  endpoint: Endpoint
  /** The product in the path; none for the services that all products share. */
  projectId?: ProductId
  /** For example "/cash/ac/getList"; requests may use other capitals. */
  path: string
  file: string
}

const isEndpoint = (value: unknown): value is Endpoint => typeof (value as Endpoint)?.run === 'function'

/**
 * The first path segments for which a folder in server/api/ has endpoints: for "[goods]" all products of that family,
 * for "[projectId]" all products.
 */
const foldersServed = (folder: string): readonly string[] =>
  folder === '[projectId]'
    ? Object.keys(products)
    : folder.startsWith('[')
      ? families[folder.slice(1, -1) as keyof typeof families]
      : [folder]

/**
 * Order in which files are added. Later ones replace earlier ones: a product's own endpoint wins over its family's, and
 * that over the one for all products.
 */
const rank = (file: string) => (file.includes('/[projectId]/') ? 0 : file.includes('/[') ? 1 : 2)

/**
 * Every endpoint by its path in lower case. The path is the file's plus the export's name. Only an export named
 * `byPath` holds several endpoints, with their full paths as keys.
 */
const endpoints = new Map<string, FoundEndpoint>()
for (const [file, exported] of Object.entries(files).sort(([one], [other]) => rank(one) - rank(other))) {
  const [folder, ...section] = file.replace(/^\.\.\/api\/|\.ts$/g, '').split('/')
  for (const served of foldersServed(folder!)) {
    for (const [name, endpoint] of Object.entries(exported)) {
      if (isEndpoint(endpoint)) add([served, ...section, name].join('/'), endpoint, file)
    }
  }
  for (const [below, endpoint] of Object.entries(exported.byPath ?? {})) add(below, endpoint, file)
}

function add(path: string, endpoint: Endpoint, file: string) {
  const [first] = path.split('/')
  const projectId = Object.hasOwn(products, first!) ? first : undefined
  endpoints.set(`/${path}`.toLowerCase(), { endpoint, projectId, path: `/${path}`, file: file.replace('../', '') })
}

export const findEndpoint = (path: string) => endpoints.get(path.toLowerCase())

/**
 * The endpoint's path, with the folder in place of the product if several products share it: "/[goods]/unit/create".
 */
export const routePatternOf = ({ path, file }: FoundEndpoint) =>
  path.replace(/^\/[^/]+/, (first) => (file.includes('/[') ? `/${file.split('/')[1]}` : first))

export const allEndpoints = () => [...endpoints.values()]
