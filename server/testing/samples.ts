import { cpSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inject } from 'vitest'
import { today } from '../../rules/dates'

declare module 'vitest' {
  interface ProvidedContext {
    /** The sample company as the first start creates it. */
    samples: {
      folder: string
      day: string
      /** The PostgreSQL server with a database "samples"; without one, the folder holds the embedded database. */
      postgres?: string
    }
  }
}

/** A data folder for one test server. It is empty after midnight, since the samples are dated around their first day. */
export function copySamples() {
  const samples = inject('samples')
  const folder = mkdtempSync(join(tmpdir(), 'dizi-test-'))
  const areThere = samples.day === today()
  if (areThere) cpSync(samples.folder, folder, { recursive: true })
  return { folder, areThere }
}
