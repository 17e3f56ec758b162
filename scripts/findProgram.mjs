import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const findProgram = (...names) =>
  process.env.PATH.split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(existsSync)

/** Whether WebKit, the engine of Safari, can be tested: it also needs a virtual screen. */
export const hasWebKit = () => !!findProgram('WebKitWebDriver') && !!findProgram('xvfb-run')
