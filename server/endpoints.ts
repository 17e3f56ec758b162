import { isProduct, products } from '../products'
import type { Endpoint } from './endpoint'

type ApiFile = Record<string, Endpoint | Record<string, Endpoint>>

const files = import.meta.glob<ApiFile>(['./api/**/*.ts', '!./api/**/*.test.ts'], { eager: true })

const isEndpoint = (value: unknown): value is Endpoint => typeof (value as Endpoint)?.run === 'function'

/**
 * Every endpoint by its path in lower case. The path is the file's plus the export's name; an export
 * named `byPath` holds endpoints that are made from a table, under their paths below the file's folder.
 */
const endpoints = new Map<string, Endpoint>()
for (const [file, exported] of Object.entries(files)) {
  const path = file.replace(/^\.\/api\/|\.ts$/g, '')
  for (const [name, value] of Object.entries(exported)) {
    if (isEndpoint(value)) endpoints.set(`/${path}/${name}`.toLowerCase(), value)
  }
  for (const [below, endpoint] of Object.entries(exported.byPath ?? {})) {
    endpoints.set(`/${path.replace(/[^/]+$/, '')}${below}`.toLowerCase(), endpoint)
  }
}

/** A product's own endpoint goes before the one that all products share. */
export function findEndpoint(path: string) {
  const known = path.toLowerCase()
  const projectId = known.split('/')[1] ?? ''
  const own = endpoints.get(known)
  if (!isProduct(projectId)) return own && { endpoint: own }
  const endpoint = own ?? endpoints.get(known.replace(`/${projectId}/`, '/[projectid]/'))
  return endpoint && { endpoint, projectId }
}

/** For the test that calls each endpoint as everybody. */
export const allEndpoints = () =>
  [...endpoints].flatMap(([path, endpoint]) =>
    path.startsWith('/[projectid]/')
      ? Object.keys(products).map((projectId) => ({ path: path.replace('[projectid]', projectId), endpoint }))
      : [{ path, endpoint }],
  )
