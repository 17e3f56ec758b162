import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { freePort } from '../scripts/freePort.mjs'
import { buildIfChanged } from '../scripts/prepare.mjs'
import { today } from '../rules/dates'
import { startServerProcess } from './launch'

/** Builds the app if it has changed, and creates the sample company: each end-to-end test starts with a copy of it. */
export default async function buildAppAndSamples({ provide }: TestProject) {
  buildIfChanged()
  const folder = mkdtempSync(join(tmpdir(), 'dizi-sample-'))
  const day = today()
  const server = await startServerProcess(folder, await freePort())
  server.kill()
  await once(server, 'exit')
  provide('samples', { folder, day })
  return () => rmSync(folder, { recursive: true })
}
