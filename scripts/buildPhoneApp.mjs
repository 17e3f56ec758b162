import { readFileSync } from 'node:fs'
import { parseEnv } from 'node:util'

const file = parseEnv(readFileSync(process.env.SETTINGS_FILE ?? 'settings.env', 'utf8'))
/** As the server reads it: the environment goes before settings.env. */
export const setting = (name) => process.env[name] ?? file[name] ?? ''

/** Builds the app's pages for the phone into dist/phone, and gives the address of the server that they will ask. */
export async function buildPhoneApp() {
  const site = setting('PUBLIC_URL').replace(/\/+$/, '')
  if (!/^https:\/\/[^/]+$/.test(site)) {
    console.error('Phones need to know their server: set PUBLIC_URL in settings.env, such as https://dizi.example.com')
    process.exit(1)
  }
  process.env.VITE_SITE_ADDRESS = site
  process.env.VITE_MINI_PROGRAMS = setting('WECHAT_MINI_PROGRAMS')
  await import('./types.mjs')
  const { build } = await import('vite')
  await build({ mode: 'phone', logLevel: 'warn' })
  return site
}
