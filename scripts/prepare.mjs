import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

process.chdir(join(import.meta.dirname, '..'))

/** Runs a command of this project and ends with it when it fails. */
export function run(command, ...args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) process.exit(status ?? 1)
}

const changedAt = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0)

export function installPackages() {
  if (changedAt('node_modules/.package-lock.json') < changedAt('package-lock.json')) run('npm', 'ci')
}

const sources = ['app', 'server', 'products', 'rules', 'scripts']

export function buildIfChanged() {
  const files = sources.flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, file)))
  const newest = Math.max(...['package-lock.json', 'index.html', 'vite.config.ts', ...files].map(changedAt))
  if (changedAt('dist/server/main.js') < newest) run(process.execPath, 'scripts/build.mjs')
}
