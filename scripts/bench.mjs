import { installPackages } from './prepare.mjs'

installPackages()
const { build } = await import('vite')
const input = 'bench/main.ts'
await build({ logLevel: 'warn', build: { ssr: input, outDir: 'dist/bench', rollupOptions: { input } } })
await import('../dist/bench/main.js')
