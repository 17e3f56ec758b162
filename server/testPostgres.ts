import type { TestProject } from 'vitest/node'
import { startPostgres } from '../scripts/postgres.mjs'
import { findPostgres } from '../scripts/prepare.mjs'

/** One PostgreSQL server for all test files, each of which has a database of its own there. */
export default async function startForTests({ provide }: TestProject) {
  const postgres = await startPostgres(findPostgres()!)
  provide('postgres', postgres.url)
  return postgres.stop
}
