import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findProgram } from './findProgram.mjs'

/**
 * Returns Chromium's headless shell, if it is installed. The end-to-end tests take a third less time in it than in the
 * whole browser.
 */
export const findHeadlessShell = () => findProgram('chromium-headless-shell') ?? findDownloadedShell()

function findDownloadedShell() {
  // Playwright only tells where the whole browser would be: the shell's folder is beside it.
  const folder = chromium.executablePath().replace(/([\\/])chromium-(\d+)\1.*/, '$1chromium_headless_shell-$2')
  const name =
    existsSync(folder) && readdirSync(folder, { recursive: true }).find((file) => /headless.shell$/.test(file))
  if (!name) return undefined
  const program = join(folder, name)
  // A downloaded browser can't start if the system lacks its libraries.
  return spawnSync(program, ['--version']).status === 0 ? program : undefined
}

const onMacs = ['Google Chrome', 'Chromium'].map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)

/** Returns the Chromium for the end-to-end tests: the headless shell or, without it, another one. */
export const findChromium = () =>
  findHeadlessShell() ?? findProgram('chromium', 'chromium-browser', 'google-chrome') ?? onMacs.find(existsSync)
