import { buildIfChanged } from './prepare.mjs'

buildIfChanged()
await import('../dist/server/main.js')
