import { existsSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { openDatabase, type DatabaseLocation } from '.'

/**
 * Opens the database for a script that somebody runs, such as `npm run recount`. If root opens the embedded database,
 * the whole process goes on as the owner of its folder.
 */
export function openForScript(location: Required<DatabaseLocation>) {
  if (!location.url && process.getuid?.() === 0) becomeOwnerOf(join(location.folder, 'database'))
  return openDatabase(location)
}

/**
 * Gives up root's rights for those of the folder's owner. Files that belonged to root would keep the server out of its
 * own database.
 */
function becomeOwnerOf(path: string) {
  if (!existsSync(path)) return becomeOwnerOf(dirname(path))
  const { uid, gid } = statSync(path)
  process.setgroups!([gid])
  process.setgid!(gid)
  process.setuid!(uid)
}
