/*
 * Tests `installPackages` in a temporary app, with real npm runs on local archives. `release`
 * makes the files of an app version; `install` puts them in place, runs the installation and reads
 * which version is there. The steps of the test build on each other, as each starts from the
 * folders that the one before left. Deleting an archive stands for a lost connection.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'dizi-packages-'))
afterAll(() => rmSync(folder, { recursive: true }))

const run = (program: string, ...args: string[]) => spawnSync(program, args, { cwd: folder, encoding: 'utf8' })
const archive = (version: string) => join(folder, `${version}.tgz`)

/** Writes the archive of a package, and returns the files of an app that needs it. */
function release(version: string) {
  mkdirSync(join(folder, 'package'), { recursive: true })
  writeFileSync(join(folder, 'package/package.json'), JSON.stringify({ name: 'tool', version }))
  execFileSync('tar', ['-czf', archive(version), 'package'], { cwd: folder })
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ dependencies: { tool: `file:${archive(version)}` } }))
  run('npm', 'install', '--package-lock-only')
  return ['package.json', 'package-lock.json'].map((name) => [name, readFileSync(join(folder, name), 'utf8')] as const)
}

/** Installs an app's packages as `npm run build` does. Returns the version that is there afterwards. */
function install(files: ReturnType<typeof release>) {
  for (const [name, content] of files) writeFileSync(join(folder, name), content)
  // Needs its own process, which a failed `npm ci` ends. The exit code is ignored: the version
  // left in node_modules shows the result.
  run(process.execPath, '--eval', "import('./scripts/prepare.mjs').then((prepare) => prepare.installPackages())")
  return JSON.parse(readFileSync(join(folder, 'node_modules/tool/package.json'), 'utf8')).version
}

test('without a connection, an update keeps the present packages, and the older version finds its own', () => {
  // The copied prepare.mjs changes to the folder above its own, so it installs here and not in the
  // repository.
  cpSync('scripts', join(folder, 'scripts'), { recursive: true })
  writeFileSync(join(folder, '.npmrc'), '')
  const [older, newer] = [release('1.0.0'), release('2.0.0')]
  expect(install(older)).toBe('1.0.0')
  const build = join(folder, 'dist/server')
  // With this folder there, the next swap links it to the replaced packages.
  mkdirSync(build)

  cpSync(archive('2.0.0'), join(folder, 'kept.tgz'))
  rmSync(archive('2.0.0'))
  expect(install(newer)).toBe('1.0.0')

  cpSync(join(folder, 'kept.tgz'), archive('2.0.0'))
  expect(install(newer)).toBe('2.0.0')
  const versionInBuild = createRequire(join(build, 'main.js'))('tool/package.json').version
  expect(versionInBuild, 'until the next build is complete').toBe('1.0.0')

  // Without its archive, 1.0.0 comes from dist/packages, where the last swap put it: npm isn't
  // run.
  rmSync(archive('1.0.0'))
  expect(install(older)).toBe('1.0.0')
})
