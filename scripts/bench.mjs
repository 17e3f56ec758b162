import { runOnServer } from './runOnServer.mjs'

await runOnServer('bench/main.ts')
