import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { installPackages } from './prepare.mjs'

installPackages()
await import('./types.mjs')

// Vitest sets NODE_ENV to "test". If tests start this build, it must still be the one for production.
process.env.NODE_ENV = 'production'
const { build } = await import('vite')
await build({ logLevel: 'warn' })

// Compresses the files once, so that the server needn't do it for every visit.
for (const file of readdirSync('dist/app/assets')) {
  if (!/\.(js|css|svg|wasm)$/.test(file)) continue
  const path = join('dist/app/assets', file)
  const content = readFileSync(path)
  writeFileSync(`${path}.gz`, gzipSync(content, { level: 9 }))
  writeFileSync(`${path}.br`, brotliCompressSync(content))
}

// The server comes last: `buildIfChanged` takes its file as the sign of a complete build.
await build({ logLevel: 'warn', build: { ssr: true } })
