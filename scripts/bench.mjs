import { buildIfChanged } from './prepare.mjs'

buildIfChanged()
// In the folder of a real server, the measured calls would otherwise reach the company's WeChat and gateways.
process.env.SETTINGS_FILE = 'settings.env'
const { build } = await import('vite')
const input = 'bench/main.ts'
await build({ logLevel: 'warn', build: { ssr: input, outDir: 'dist/bench', rollupOptions: { input } } })
await import('../dist/bench/main.js')
