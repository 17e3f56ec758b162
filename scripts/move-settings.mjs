// Moves a company's changes from settings.env to settings.local.env, and restores settings.env.
import { execFileSync } from 'node:child_process'
import { chownSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { parseEnv } from 'node:util'
import './prepare.mjs'
import { isConflictMarker, ownSettingsFile } from '../server/readSettings.mjs'

const git = (...args) => execFileSync('git', args, { encoding: 'utf8', stdio: 'pipe' })

/** Commit that has settings.env as it was shipped. During a merge, HEAD may have the company's own lines. */
const shipped = existsSync(git('rev-parse', '--git-path', 'MERGE_HEAD').trim()) ? 'MERGE_HEAD' : 'HEAD'
const shippedLines = new Set(git('show', `${shipped}:./settings.env`).split('\n'))
/**
 * Comments that earlier versions of settings.env had. After a merge conflict, the file may still contain them, though
 * the company didn't write them.
 */
const formerComments = new Set(git('log', '--format=', '-p', shipped, '--', './settings.env').match(/(?<=^-)#.*/gm))
const ownLines = readFileSync('settings.env', 'utf8')
  // In Git's style "diff3", a conflict also contains the original lines, after "|||||||". Removes them: they could take
  // precedence over the company's.
  .replace(/^\|{7}.*?^(?=={7})/gms, '')
  .split(/\r?\n/)
  .filter((line) => !shippedLines.has(line) && !formerComments.has(line) && !isConflictMarker(line))

if (ownLines.length) {
  const isNew = !existsSync(ownSettingsFile)
  // If a setting has two lines, the last one counts: what the company's own file already had takes precedence.
  const text = [...ownLines, isNew ? '' : readFileSync(ownSettingsFile, 'utf8')].join('\n')
  const { mode, uid, gid } = statSync('settings.env')
  writeFileSync(ownSettingsFile, text, { mode })
  // Gives the new file the owner of settings.env: if root owned it, the server might be unable to read it.
  if (isNew) chownSync(ownSettingsFile, uid, gid)
}
git('checkout', shipped, '--', './settings.env')

const names = Object.keys(parseEnv(ownLines.join('\n')))
console.log(
  names.length
    ? `Moved to ${ownSettingsFile}: ${names.join(', ')}. From now on, save this file with your backups.`
    : 'Nothing to move: no setting in settings.env has been changed.',
)
