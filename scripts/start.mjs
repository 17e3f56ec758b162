// Checks the version of Node. npm's commands do so before they start a script, but services start this file directly.
import './nodeVersion.cjs'
import { buildIfChanged } from './prepare.mjs'

buildIfChanged()
await import('../dist/server/main.js')
