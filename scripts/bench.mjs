import { installPackages } from './prepare.mjs'

installPackages()
const { build } = await import('vite')
await build({
  logLevel: 'warn',
  build: { ssr: 'bench/main.ts', outDir: 'dist/bench', rollupOptions: { input: 'bench/main.ts' } },
})
await import('../dist/bench/main.js')
