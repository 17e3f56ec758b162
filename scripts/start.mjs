// npm's commands load this check themselves, but services start this file directly.
import './nodeVersion.cjs'
import { buildIfChanged } from './prepare.mjs'

buildIfChanged()
await import('../dist/server/main.js')
