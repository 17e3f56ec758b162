import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import subsetFont from 'subset-font'
import type { Plugin, Rolldown } from 'vite'
import { isFolderOfPages } from './pages-by-folder.ts'

const sources = ['app', 'products', 'rules', 'node_modules/vant/es']
const vantStyles = 'node_modules/vant/es/icon/index.css'
const icon = /\.van-icon-([\w-]+):before\{content:"\\(\w+)"\}/g
const font = /url\(data:font\/woff2;[^,]*,([^)]+)\) format\("woff2"\),url\([^)]+\) format\("woff"\)/

/** Styles that the files of further pages share. */
const laterStyles = 'later-icons.css'

/**
 * Keeps only the Vant icons whose full name appears in quotes somewhere in the code (class names don't count): all
 * would weigh 25 kB. The app's own styles hold those that it needs before another page has loaded, `laterStyles` the
 * others.
 */
export function usedIcons(): Plugin {
  return {
    name: 'used-icons',
    apply: 'build',
    enforce: 'pre',
    resolveId: (id) => (id === laterStyles ? id : undefined),
    async load(id) {
      if (id !== laterStyles) return
      const first = namesInQuotes(await firstSources(this))
      const used = namesInQuotes(sources.flatMap(filesIn))
      const { rules, source } = await cutIcons((name) => used.has(name) && !first.has(name))
      return `@font-face { font-family: later-icons; src: ${source} }
        :root { --van-icon-font-family: vant-icon, later-icons }
        ${rules.join('\n')}`
    },
    async transform(code, id) {
      if (isFolderOfPages(id)) return `import '${laterStyles}'\n${code}`
      if (!id.endsWith(vantStyles)) return
      const first = namesInQuotes(await firstSources(this))
      const { rules, source } = await cutIcons((name) => first.has(name))
      return code.replace(icon, '').replace(font, source) + rules.join('')
    },
  }
}

/** Returns the styles of some icons, and a font that only has these. */
async function cutIcons(isNeeded: (name: string) => boolean) {
  const styles = readFileSync(vantStyles, 'utf8')
  const whole = font.exec(styles)?.[1]
  if (!whole) throw new Error('The font is no longer where it was in the styles of Vant.')
  const icons = [...styles.matchAll(icon)].filter(([, name]) => isNeeded(name!))
  const characters = icons.map(([, , code]) => String.fromCodePoint(parseInt(code!, 16))).join('')
  const cut = await subsetFont(Buffer.from(whole, 'base64'), characters, { targetFormat: 'woff2' })
  return {
    rules: icons.map(([rule]) => rule),
    source: `url(data:font/woff2;base64,${cut.toString('base64')}) format("woff2")`,
  }
}

/**
 * Sources that the app loads at once, but whose icons it doesn't need yet: products name those of their own pages, and
 * Vant's index imports all its components. Only the styles tell which of these the app uses.
 */
const otherSources = /\/products\/|vant\/es\/index\.mjs$/

/** Returns the files with the code that the app can run before it loads the file of another page. */
async function firstSources(build: Rolldown.PluginContext) {
  const modules = new Set<string>()
  async function add(id: string) {
    if (modules.has(id) || isFolderOfPages(id) || otherSources.test(id)) return
    modules.add(id)
    // Loading the styles of the icons would wait for this function to end: a deadlock.
    if (id.endsWith('.css')) return
    const { importedIds, dynamicallyImportedIds } = await build.load({ id, resolveDependencies: true })
    await Promise.all([...importedIds, ...dynamicallyImportedIds].map(add))
  }
  await add((await build.resolve('/app/main.ts'))!.id)
  return [...modules].flatMap((id) => (/vant.es.*css$/.test(id) ? filesIn(dirname(id)) : id))
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file))

function namesInQuotes(files: string[]) {
  const names = files
    .filter((file) => /^[^?]+(?<!\.test|\.d)\.(vue|ts|mjs)$/.test(file))
    .flatMap((file) => readFileSync(file, 'utf8').match(/(?<=(?<!class=)["'`])[a-z-]+(?=["'`])/g) ?? [])
  return new Set(names)
}
