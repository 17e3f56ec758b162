import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const findProgram = (...names) =>
  process.env.PATH.split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(existsSync)

/** Returns the installed Chromium. Without one, Playwright uses the one that it has downloaded. */
export const findChromium = () => findProgram('chromium', 'chromium-browser', 'google-chrome')

/** Whether WebKit, the engine of Safari, can be tested: it also needs a virtual screen. */
export const hasWebKit = () => !!findProgram('WebKitWebDriver') && !!findProgram('xvfb-run')
