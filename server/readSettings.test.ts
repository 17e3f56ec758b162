/*
 * Tests how settings are read and how a script moves a company's own ones out of settings.env,
 * using real Git repositories in a temporary folder. `openClone` makes a repository with a first
 * release and a clone of it; the tests then change files in the clone and compare what is printed.
 * Settings are read in a process of their own, because `readSettings` looks in the working
 * directory and ends the process on an error.
 */
import { expect, onTestFinished, test } from 'vitest'
import { execFileSync, spawnSync } from 'node:child_process'
import { appendFileSync, cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const shipped =
  '# The address\nPUBLIC_URL=\nTIME_ZONE=Asia/Shanghai\n\n# The demo account\nDEMO=\nDEMO_PASSWORD=dizzis\n'
/**
 * A company's changes: its own address, and an emptied password. The empty value is a choice as
 * well and must survive the move.
 */
const edited = shipped.replace('URL=', 'URL=https://dizi.example.com').replace('=dizzis', '=')
/**
 * The next release changes the same places as `edited`, or lines right beside them, so that Git
 * can't merge the two by itself.
 */
const newer = shipped
  .replace('URL=\n', 'URL=\nNEW_SETTING=\n')
  .replace('# The address', '# Address')
  .replace('=dizzis', '=dizi')

/**
 * Prints four settings, separated by '|'. The default 'missing' tells a setting that no source has
 * from one that is empty.
 */
const show = `import { readSettings } from './server/readSettings.mjs'
const setting = readSettings()
console.log(['PUBLIC_URL', 'TIME_ZONE', 'DEMO', 'DEMO_PASSWORD'].map((name) => setting(name, 'missing')).join('|'))`

/**
 * Clones a small repository, as a company would. The repository has settings.env and the script that moves a company's
 * changes of it to settings.local.env.
 */
function openClone() {
  const folder = mkdtempSync(join(tmpdir(), 'dizi-settings-'))
  // Registered before anything else can fail, so the folder is also removed after a failed test.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [origin, clone] = [join(folder, 'origin'), join(folder, 'clone')]
  // Names an author with each command, because commits fail on a machine without a Git identity.
  // `spawnSync` doesn't throw if Git fails, which the tests need: one of the pulls is meant to
  // stop at a conflict.
  const git = (at: string, ...args: string[]) =>
    spawnSync('git', ['-c', 'user.name=Lin', '-c', 'user.email=lin@example.com', ...args], { cwd: at, stdio: 'ignore' })
  // The paths are relative, so the tests must be started in the project's root folder.
  cpSync('scripts', join(origin, 'scripts'), { recursive: true })
  cpSync('server/readSettings.mjs', join(origin, 'server/readSettings.mjs'))
  const release = (settings: string) => {
    writeFileSync(join(origin, 'settings.env'), settings)
    git(origin, 'add', '.')
    git(origin, 'commit', '-m', 'Release')
  }
  git(folder, 'init', origin)
  // Has to come before the clone, which would otherwise have neither a commit nor settings.env.
  release(shipped)
  git(folder, 'clone', origin, clone)
  return {
    release,
    git: (...args: string[]) => git(clone, ...args).status,
    write: (file: string, text: string) => writeFileSync(join(clone, file), text),
    append: (file: string, text: string) => appendFileSync(join(clone, file), text),
    read: (file: string) => readFileSync(join(clone, file), 'utf8'),
    // Throws if the script fails, so a test stops here rather than at a later comparison.
    move: () => execFileSync(process.execPath, ['scripts/move-settings.mjs'], { cwd: clone, stdio: 'pipe' }),
    // The environment holds just PATH and what the test passes, so that settings of the machine
    // can't change the result. If reading fails, nothing is on stdout and the error message is
    // returned instead.
    settings(env: Record<string, string> = {}) {
      const args = ['--input-type=module', '-e', show]
      const { stdout, stderr } = spawnSync(process.execPath, args, {
        cwd: clone,
        env: { PATH: process.env.PATH, ...env },
        encoding: 'utf8',
      })
      return (stdout || stderr).trim()
    },
  }
}

test('the environment wins over the company’s own file, that over settings.env, and empty values count', () => {
  const clone = openClone()
  clone.write('settings.env', edited.replace('DEMO=', 'DEMO=on'))
  expect(clone.settings()).toBe('https://dizi.example.com|Asia/Shanghai|on|')
  clone.write('settings.local.env', 'PUBLIC_URL=https://own.example.com\nDEMO=')
  // Each source hides the one below it: the empty TIME_ZONE of the environment hides
  // Asia/Shanghai, and the empty DEMO of the company's file hides 'on'.
  expect(clone.settings({ TIME_ZONE: '' })).toBe('https://own.example.com|||')
  // Only the named file is read here, so TIME_ZONE is 'missing', while DEMO is there but empty.
  expect(clone.settings({ SETTINGS_FILE: 'settings.local.env' })).toBe('https://own.example.com|missing||missing')
  expect(clone.settings({ SETTINGS_FILE: 'nowhere.env' })).toMatch(/^无法读取设置：.*nowhere\.env'$/)
})

test.each(['edited', 'edited, in conflict with an update', 'committed, in conflict with an update'])(
  'own settings are moved out of a settings.env that was %s',
  (state) => {
    const clone = openClone()
    clone.write('settings.env', edited.replace('Shanghai', 'Harbin'))
    // Committed changes conflict in the merge itself. Uncommitted ones conflict only when Git puts
    // the stash back after the pull.
    if (state.startsWith('committed')) clone.git('commit', '-am', 'Our settings')
    if (state.includes('conflict')) {
      clone.release(newer)
      // The diff3 style also writes the common older text between the markers, so the script has
      // to cope with a third version of each line.
      clone.git('-c', 'merge.conflictStyle=diff3', 'pull', '--autostash', '--no-rebase')
      expect(clone.settings()).toMatch(/^settings\.env 第1行是 git 留下的冲突标记.* npm run move-settings/)
    }
    // Settings that are already in the company's own file still win.
    clone.write('settings.local.env', 'TIME_ZONE=Asia/Urumqi')
    clone.move()
    // Urumqi from the company's file beats the Harbin that was moved; the address and the empty
    // password were moved along.
    expect(clone.settings()).toBe('https://dizi.example.com|Asia/Urumqi||')
    // settings.env must equal the release that the clone now has, so that nothing of the company's
    // own is left in it.
    expect(clone.read('settings.env')).toBe(state.includes('conflict') ? newer : shipped)
    expect(clone.read('settings.local.env')).not.toContain('#')

    // A marker in the company's own file stops the reading too.
    clone.append('settings.local.env', '\n>>>>>>> Stashed changes\n')
    expect(clone.settings()).toMatch(/^settings\.local\.env 第\d行是 git 留下的冲突标记/)
  },
)
