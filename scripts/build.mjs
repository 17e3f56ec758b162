import { cpSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { installPackages } from './prepare.mjs'

installPackages()
await import('./types.mjs')

// Vitest sets NODE_ENV to "test". If tests start this build, it must still be the one for production.
process.env.NODE_ENV = 'production'
const { build } = await import('vite')
// The present build stays until the new one is complete: the server may be running, and must be able to start again.
const folder = 'dist/new'
await build({ logLevel: 'warn', build: { outDir: `${folder}/app` } })

// Compresses the files once, so that the server needn't do it for every visit.
const assets = `${folder}/app/assets`
for (const file of readdirSync(assets)) {
  if (!/\.(js|css|svg|wasm)$/.test(file)) continue
  const path = join(assets, file)
  const content = readFileSync(path)
  writeFileSync(`${path}.gz`, gzipSync(content, { level: 9 }))
  writeFileSync(`${path}.br`, brotliCompressSync(content))
}

await build({ logLevel: 'warn', build: { ssr: true, outDir: `${folder}/server` } })
cpSync('server/migrations', `${folder}/server/migrations`, { recursive: true })

// The server comes last: `buildIfChanged` takes its file as the sign of a complete build.
for (const part of ['app', 'server']) {
  rmSync(`dist/${part}`, { recursive: true, force: true })
  renameSync(`${folder}/${part}`, `dist/${part}`)
}
