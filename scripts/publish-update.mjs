// Publishes the current code as an update for phones that have the app installed: npm run publish-update [-- <version>]
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import { installPackages } from './prepare.mjs'

installPackages()
const { nextVersion } = await import('./nextVersion.mjs')
const { buildPhoneApp, setting } = await import('./buildPhoneApp.mjs')
const { packUpdate } = await import('./signUpdate.mjs')

/** The service's DATA_DIR, which the shell may lack. Phones would never find an update in another folder. */
function readServiceFolder() {
  const file = '/etc/dizi.env'
  return existsSync(file) && parseEnv(readFileSync(file, 'utf8')).DATA_DIR
}
const folder = join(process.env.DATA_DIR || readServiceFolder() || 'data', 'appUpgrade')
const versionFile = join(folder, 'appVersion.txt')
const { version: released } = JSON.parse(readFileSync('rules/appPackage.json', 'utf8'))
const { minVersion } = JSON.parse(readFileSync('rules/phonePlugins.json', 'utf8'))
const published = existsSync(versionFile) ? JSON.parse(readFileSync(versionFile, 'utf8')).jsVersion : ''
const last = published > released ? published : released

const version = process.argv[2] ?? nextVersion(last)
if (!/^\d{8}$/.test(version) || version <= last) {
  console.error(`The version must be a date of eight digits, later than ${last}. Without one, the next is taken.`)
  process.exit(1)
}

const key = setting('UPDATE_KEY')
if (!existsSync(key)) {
  console.error(
    `${key} is missing. Phones only accept updates signed with the key that "npm run phone" created: restore it from your backup.`,
  )
  process.exit(1)
}

await buildPhoneApp()
const { packed, proof } = packUpdate('dist/phone', key)
mkdirSync(folder, { recursive: true })
// The version is written last: phones that read it must find its package.
for (const [name, content] of [
  ['package.wgt', packed],
  ['appVersion.txt', JSON.stringify({ jsVersion: version, minVersion, ...proof })],
]) {
  writeFileSync(join(folder, `${name}.new`), content)
  renameSync(join(folder, `${name}.new`), join(folder, name))
}
console.log(
  `Published ${version} in ${folder}: ${(packed.length / 1e6).toFixed(1)} MB, for phones whose app from the store is ${minVersion} or later`,
)
