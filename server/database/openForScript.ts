import { existsSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { openDatabase, type DatabaseLocation } from '.'

/** Opens the records for a command that somebody runs beside the server. */
export function openForScript(location: Required<DatabaseLocation>) {
  if (!location.url && process.getuid?.() === 0) becomeOwnerOf(join(location.folder, 'database'))
  return openDatabase(location)
}

/** Files that root leaves in a service's database would lock the service out. */
function becomeOwnerOf(path: string) {
  if (!existsSync(path)) return becomeOwnerOf(dirname(path))
  const { uid, gid } = statSync(path)
  process.setgroups!([gid])
  process.setgid!(gid)
  process.setuid!(uid)
}
