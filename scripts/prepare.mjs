import { spawnSync } from 'node:child_process'
import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { findPostgres } from './findPostgres.mjs'
import { findProgram, hasWebKit } from './findProgram.mjs'

process.chdir(join(import.meta.dirname, '..'))

/** Runs a command. If it fails, prints the reason and ends this process. */
export const runOrExit = (command, ...args) =>
  exitIfFailed(command, args, spawnSync(command, args, { stdio: 'inherit' }))

/** Like `runOrExit`, but prints what the command says only if it fails. */
export function runQuietlyOrExit(command, ...args) {
  const ended = spawnSync(command, args, { encoding: 'utf8', maxBuffer: Infinity })
  if (ended.status !== 0) console.error([ended.stdout, ended.stderr].join(''))
  exitIfFailed(command, args, ended)
}

function exitIfFailed(command, args, { status, signal, error }) {
  if (status === 0) return
  const reason = error?.message ?? (signal ? `stopped from outside (${signal})` : `exit code ${status}`)
  console.error(`\n${[command, ...args].join(' ')} failed: ${reason}`)
  process.exit(status ?? 1)
}

/** Packages are installed in this folder first. Later, it keeps those of the version before. */
const spare = 'dist/packages'

/**
 * Installs the packages that package-lock.json names. Those in use stay until all others are there: without a
 * connection, the server could neither start nor go back to an older version.
 */
export function installPackages() {
  if (hasPackages('.')) return
  if (!hasPackages(spare)) {
    if (isBuildLinked()) swapPackages()
    mkdirSync(spare, { recursive: true })
    for (const file of ['package.json', 'package-lock.json', '.npmrc']) copyFileSync(file, join(spare, file))
    // Hides npm's warnings about packages that need a newer Node version: only `npm run phone` uses them, with that
    // version.
    runOrExit('npm', 'ci', '--prefix', spare, '--include=dev', '--loglevel=error')
  }
  swapPackages()
}

/**
 * This link leads the present build to its own packages after they have been swapped. If the next build fails, the
 * server could otherwise not start again. The next complete build replaces the folder with the link.
 */
const link = 'dist/server/node_modules'
const isBuildLinked = () => !!lstatSync(link, { throwIfNoEntry: false })

function swapPackages() {
  const replaced = join(spare, 'replaced')
  if (existsSync('node_modules')) renameSync('node_modules', replaced)
  renameSync(join(spare, 'node_modules'), 'node_modules')
  if (existsSync(replaced)) renameSync(replaced, join(spare, 'node_modules'))
  if (isBuildLinked()) rmSync(link)
  else if (existsSync('dist/server')) symlinkSync('../packages/node_modules', link)
}

/** Whether the folder has exactly the packages that package-lock.json names. */
function hasPackages(folder) {
  // npm writes this file last: without it, the installation is incomplete.
  const list = join(folder, 'node_modules/.package-lock.json')
  if (!existsSync(list)) return false
  const [installed, locked] = [list, 'package-lock.json'].map((file) => JSON.parse(readFileSync(file, 'utf8')).packages)
  const { '': _app, ...packages } = { ...installed, ...locked }
  return Object.keys(packages).every((path) =>
    installed[path] ? installed[path].integrity === locked[path]?.integrity : locked[path].optional,
  )
}

function mayWrite(path) {
  try {
    accessSync(path, constants.W_OK)
    return true
  } catch {
    return false
  }
}

const changedAt = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0)
const sources = ['app', 'server', 'products', 'rules', 'scripts']

export function buildIfChanged() {
  const files = sources.flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, file)))
  const newest = Math.max(...['package-lock.json', 'index.html', 'vite.config.ts', ...sources, ...files].map(changedAt))
  const builtAt = changedAt('dist/server/main.js')
  if (builtAt >= newest && hasPackages('.')) return
  // On a server, the service may only read the code.
  const closed = ['.', 'node_modules', '.types', 'dist'].find((folder) => existsSync(folder) && !mayWrite(folder))
  if (!closed) return runOrExit(process.execPath, 'scripts/build.mjs')
  console.error(
    `The code has changed since it was built, and this user can't write to ${resolve(closed)}. Run as a user who can: npm run build`,
  )
  // After a failed update, the service must still start: it uses the last complete build.
  if (!builtAt) process.exit(1)
}

/** Installs packages if this is Debian and the user is root. */
function installFromDebian(...names) {
  if (process.getuid?.() !== 0 || !findProgram('apt-get')) return
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env })
  spawnSync('apt-get', ['install', '-qq', '--no-install-recommends', ...names], { stdio: 'inherit', env })
}

/** Installs the headless shell of Chromium. Returns whether there is a Chromium now, even if it is another one. */
export async function installChromium() {
  // Playwright is one of the packages that `installPackages` installs.
  const { findChromium, findHeadlessShell } = await import('./findChromium.mjs')
  if (!findHeadlessShell()) installFromDebian('chromium-headless-shell')
  if (!findHeadlessShell()) {
    // Playwright tries five times. On a network that silently drops the connection, each try would wait half a minute.
    const env = { ...process.env, PLAYWRIGHT_DOWNLOAD_CONNECTION_TIMEOUT: '5000' }
    console.log('Downloading Chromium for the end-to-end tests...')
    spawnSync('npx', ['playwright', 'install', '--only-shell', 'chromium'], { env })
  }
  return !!findChromium()
}

export function installPostgres() {
  if (!findPostgres()) installFromDebian('postgresql')
  return findPostgres()
}

export function installWebKit() {
  if (!hasWebKit()) installFromDebian('webkit2gtk-driver', 'xvfb', 'xauth')
  return hasWebKit()
}

export function installFaketime() {
  if (!findProgram('faketime')) installFromDebian('faketime')
  if (!findProgram('faketime')) throw new Error('To run tests on another day, install the program "faketime"')
}
