import { readSettings } from '../server/readSettings.mjs'

export const setting = readSettings()

/** Builds the pages of the phone app into dist/phone. Returns the address of the server that they will call. */
export async function buildPhoneApp() {
  const site = setting('PUBLIC_URL').replace(/\/+$/, '')
  if (!/^https:\/\/[^/]+$/.test(site)) {
    console.error(
      'Set PUBLIC_URL in settings.local.env to the https address that phones can reach, such as https://dizi.example.com',
    )
    process.exit(1)
  }
  process.env.VITE_SITE_ADDRESS = site
  process.env.VITE_MINI_PROGRAMS = setting('WECHAT_MINI_PROGRAMS')
  await import('./types.mjs')
  const { build } = await import('vite')
  await build({ mode: 'phone', logLevel: 'warn' })
  return site
}
