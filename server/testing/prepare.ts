/*
 * Vitest calls the default function before the tests, which receive the folder, day and server
 * address through `provide`, and runs the function it returns after them.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { createDatabase, startPostgres } from '../../scripts/postgres.mjs'
import { findPostgres } from '../../scripts/findPostgres.mjs'
import { today } from '../../rules/dates'
import { openServerData } from '../data'
import { settings } from '../settings'

/**
 * Creates the sample company once, for all test files to copy. If they use PostgreSQL, also starts one server for all.
 */
export default async function prepareTests({ name, provide }: TestProject) {
  // False for the project "embedded"; then, or if no PostgreSQL is found, `postgres` stays
  // undefined and no server starts.
  const programs = name !== 'embedded' && findPostgres()
  const postgres = programs ? await startPostgres(programs) : undefined
  const url = postgres ? await createDatabase(postgres.url, 'samples') : ''
  const folder = mkdtempSync(join(tmpdir(), 'dizi-samples-'))
  settings.dataFolder = folder
  const day = today()
  const data = await openServerData({ url, folder })
  // Must precede `provide`, so that no test file copies data still open here.
  await data.close()
  provide('samples', { folder, day, postgres: postgres?.url })
  return async () => {
    await postgres?.stop()
    rmSync(folder, { recursive: true })
  }
}
