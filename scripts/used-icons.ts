import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import subsetFont from 'subset-font'
import type { Plugin } from 'vite'

const sources = ['app', 'products', 'rules', 'node_modules/vant/es']
const icon = /\.van-icon-([\w-]+):before\{content:"\\(\w+)"\}/g
const font = /url\(data:font\/woff2;[^,]*,([^)]+)\) format\("woff2"\),url\([^)]+\) format\("woff"\)/

/**
 * Keeps only the Vant icons whose full name appears in quotes somewhere in the code (class names don't count): all
 * would weigh 25 kB.
 */
export function usedIcons(): Plugin {
  return {
    name: 'used-icons',
    apply: 'build',
    enforce: 'pre',
    async transform(styles, id) {
      if (!id.endsWith('vant/es/icon/index.css')) return
      const whole = font.exec(styles)?.[1]
      if (!whole) throw new Error('The font is no longer where it was in the styles of Vant.')

      const named = namesInQuotes()
      let characters = ''
      const rules = styles.replace(icon, (rule, name: string, code: string) => {
        if (!named.has(name)) return ''
        characters += String.fromCodePoint(parseInt(code, 16))
        return rule
      })
      const cut = await subsetFont(Buffer.from(whole, 'base64'), characters, { targetFormat: 'woff2' })
      return rules.replace(font, `url(data:font/woff2;base64,${cut.toString('base64')}) format("woff2")`)
    },
  }
}

function namesInQuotes() {
  const files = sources
    .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)))
    .filter((file) => /(?<!\.test)\.(vue|ts|mjs)$/.test(file) && statSync(file).isFile())
  const names = files.flatMap(
    (file) => readFileSync(file, 'utf8').match(/(?<=(?<!class=)["'`])[a-z-]+(?=["'`])/g) ?? [],
  )
  return new Set(names)
}
