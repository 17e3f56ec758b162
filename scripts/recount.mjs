import { installPackages } from './prepare.mjs'

installPackages()
const { build } = await import('vite')
await build({
  logLevel: 'warn',
  build: {
    ssr: 'server/database/recount.ts',
    outDir: 'dist/recount',
    rollupOptions: { input: 'server/database/recount.ts' },
  },
})
await import('../dist/recount/recount.js')
