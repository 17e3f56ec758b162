import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Returns the folder of PostgreSQL's programs, which Debian keeps off the PATH. */
export function findPostgres() {
  const versions = existsSync('/usr/lib/postgresql') ? readdirSync('/usr/lib/postgresql') : []
  const folders = versions.sort((a, b) => b - a).map((version) => `/usr/lib/postgresql/${version}/bin`)
  return [...folders, ...process.env.PATH.split(delimiter)].find((folder) => existsSync(join(folder, 'initdb')))
}
