/*
 * Builds the server's recount script, then runs it in this process.
 */
import { runOnServer } from './runOnServer.mjs'

await runOnServer('server/database/recount.ts')
