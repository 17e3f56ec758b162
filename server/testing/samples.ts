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
      /**
       * Address of the PostgreSQL server, whose database "samples" holds the sample company. If undefined, `folder`
       * holds it in the embedded database.
       */
      postgres?: string
    }
  }
}

/**
 * Creates a data folder for one test server, with a copy of the sample company. If midnight has passed since the tests
 * began, the folder stays empty and the server creates the company anew: its records are dated relative to the current
 * day.
 */
export function copySamples() {
  const samples = inject('samples')
  const folder = mkdtempSync(join(tmpdir(), 'dizi-test-'))
  const areThere = samples.day === today()
  if (areThere) cpSync(samples.folder, folder, { recursive: true })
  return { folder, areThere }
}
