import { buildIfChanged, installPackages } from './prepare.mjs'

installPackages()
buildIfChanged()
await import('../dist/server/main.js')
