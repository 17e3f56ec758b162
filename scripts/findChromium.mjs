import { existsSync } from 'node:fs'
import { chromium } from 'playwright'
import { findProgram } from './findProgram.mjs'

/** Chromium without a window. It runs the end-to-end tests a third faster than the whole browser. */
export const findHeadlessShell = () => findProgram('chromium-headless-shell')

/** Whether `playwright install --only-shell chromium` has downloaded the headless shell. */
function isShellDownloaded() {
  // Playwright only tells where the whole browser would be: the shell's folder is beside it.
  const folder = chromium.executablePath().replace(/([\\/])chromium-(\d+)\1.*/, '$1chromium_headless_shell-$2')
  return existsSync(folder)
}

const onMacs = ['Google Chrome', 'Chromium'].map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)

/** Returns the options with which Playwright launches this machine's fastest Chromium. Undefined if it has none. */
export function findChromium() {
  const shell = findHeadlessShell()
  if (!shell && isShellDownloaded()) return {}
  const executablePath =
    shell ?? findProgram('chromium', 'chromium-browser', 'google-chrome') ?? onMacs.find(existsSync)
  return executablePath && { executablePath }
}
