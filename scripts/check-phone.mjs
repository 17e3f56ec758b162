// Creates the phone app's projects and checks that they contain what the app can't work without.
import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { oldestPhones } from './oldestPhones.mjs'
import './prepare.mjs'

const site = 'https://dizi.example.com'
const keys = mkdtempSync(join(tmpdir(), 'dizi-key-'))
// Releases are built from the folder "phone".
const folder = 'phone-check'
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
Object.assign(process.env, {
  SETTINGS_FILE: 'settings.env',
  PUBLIC_URL: site,
  UPDATE_KEY: join(keys, 'key.pem'),
  PHONE_PROJECTS: folder,
})
await import('./phone.mjs')
const { nextVersion } = await import('./nextVersion.mjs')
rmSync(keys, { recursive: true })

const read = (path) => readFileSync(join(folder, path), 'utf8')
const textsIn = (path) =>
  readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && /\.(ts|vue|js)$/.test(entry.name))
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'utf8'))
    .join('\n')

const used = new Set(textsIn('app').match(/@(capacitor|capgo|aparajita)\/[\w-]+|capacitor-native-\w+/g))
used.delete('@capacitor/core')
assert(used.has('@capgo/capacitor-updater'))

const projects = {
  android: { files: 'android/app/src/main/assets', plugins: 'android/app/src/main/assets/capacitor.plugins.json' },
  ios: { files: 'ios/App/App', plugins: 'ios/App/CapApp-SPM/Package.swift' },
}
for (const [project, { files, plugins }] of Object.entries(projects)) {
  assert.equal(read(`${files}/public/index.html`).match(/<script type="module"/g)?.length, 1, `${project}: the app`)
  assert(textsIn(`${folder}/${files}/public/assets`).includes(site), `${project}: the server's address`)
  const licenses = read(`${files}/public/licenses.md`)
  for (const plugin of used) {
    assert(read(plugins).includes(plugin), `${project}: ${plugin}`)
    assert(licenses.includes(`## ${plugin} - `), `${project}: license of ${plugin}`)
  }
  const { CapacitorUpdater: updater } = JSON.parse(read(`${files}/capacitor.config.json`)).plugins
  const { autoUpdate, updateUrl, statsUrl, channelUrl } = updater
  assert.deepEqual([autoUpdate, updateUrl, statsUrl, channelUrl], [false, '', '', ''], `${project}: silent updater`)
  assert.match(updater.publicKey, /^-----BEGIN RSA PUBLIC KEY-----/, `${project}: signed updates`)
}

/**
 * If the plugins have changed, notes in `rules` that updates now need a newer app from the store, and exits with an
 * error. Updates contain only the app's pages: in an older app, their calls of the new plugins would fail.
 */
function checkPlugins() {
  const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'))
  const writeJson = (path, content) => writeFileSync(path, `${JSON.stringify(content, null, 2)}\n`)
  // Patch releases don't change what pages can call.
  const minorVersion = (name) => readJson(`node_modules/${name}/package.json`).version.replace(/\.\d+$/, '')
  const names = JSON.parse(read(projects.android.plugins)).map(({ pkg }) => pkg)
  const plugins = Object.fromEntries(['@capacitor/core', ...names].map((name) => [name, minorVersion(name)]))
  if (isDeepStrictEqual(plugins, readJson('rules/phonePlugins.json').plugins)) return

  const appPackage = readJson('rules/appPackage.json')
  const version = nextVersion(appPackage.version)
  writeJson('rules/appPackage.json', { ...appPackage, version })
  writeJson('rules/phonePlugins.json', { minVersion: version, plugins })
  console.error(
    `The phone app's plugins have changed, so updates now need version ${version} from the store.\n` +
      'Commit rules/appPackage.json and rules/phonePlugins.json, which say so. If the pages also work in apps without ' +
      'the new plugins, restore the old version in both files first.',
  )
  process.exit(1)
}
checkPlugins()

const mended = '../../../node_modules/@capgo/capacitor-wechat'
assert(read('ios/App/CapApp-SPM/Package.swift').includes(`path: "${mended}"`), 'iOS: the mended WeChat plugin')

const { android } = JSON.parse(read('android/app/src/main/assets/capacitor.config.json'))
assert.equal(android.minWebViewVersion, oldestPhones.android, 'oldest WebView')
assert(read('ios/App/CapApp-SPM/Package.swift').includes(`.iOS(.v${oldestPhones.ios})`), 'oldest iOS')

const facts = read('ios/App/App/Info.plist')
for (const ability of ['Camera', 'FaceID', 'LocationWhenInUse', 'Microphone', 'PhotoLibrary']) {
  const reason = new RegExp(`<key>NS${ability}UsageDescription</key>\\s*<string>\\p{Script=Han}.*</string>`, 'u')
  assert.match(facts, reason, `iOS asks for ${ability}`)
}

// Xcode only adds the privacy manifest to the app if the project lists it in all these places.
const project = read('ios/App/App.xcodeproj/project.pbxproj')
const idOf = (definition) => project.match(`(\\w+) /\\* .* \\*/ = {${definition}`)?.[1]
const lists = (section, id) => new RegExp(`isa = ${section};[^}]*\\b${id} `).test(project)
const manifest = idOf('isa = PBXFileReference;.* path = PrivacyInfo.xcprivacy;')
const resource = idOf(`isa = PBXBuildFile; fileRef = ${manifest} `)
assert(lists('PBXGroup', manifest) && lists('PBXResourcesBuildPhase', resource), 'iOS: privacy manifest')

// Fails if the app requests an Android permission that isn't listed here. `asked` are those that people have to grant:
// before adding one, make sure that the app explains it first.
const permissions = ['android/app/src/main', ...[...used].map((plugin) => `../node_modules/${plugin}/android/src/main`)]
  .filter((source) => readdirSync(join(folder, source)).includes('AndroidManifest.xml'))
  .flatMap((source) => read(`${source}/AndroidManifest.xml`).match(/android\.permission\.\w+/g) ?? [])
const asked = ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION', 'CAMERA']
const given = ['ACCESS_NETWORK_STATE', 'ACCESS_WIFI_STATE', 'CHANGE_NETWORK_STATE', 'CHANGE_WIFI_STATE', 'INTERNET']
const expected = [...asked, ...given].sort().map((name) => `android.permission.${name}`)
assert.deepEqual([...new Set(permissions)].sort(), expected, 'Android permissions')
