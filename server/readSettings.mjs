// Plain JavaScript, because scripts read the same settings without a build.
import { existsSync, readFileSync } from 'node:fs'
import { parseEnv } from 'node:util'

/** A company's own settings. Git ignores this file, so that no update can change it. */
export const ownSettingsFile = 'settings.local.env'

/**
 * Reads the settings once, and returns a function that looks one up. Environment variables take precedence over the
 * company's own file, and this file over settings.env. Even an empty value takes precedence, so that a company can
 * clear a default.
 */
export function readSettings() {
  const files = existsSync(ownSettingsFile) ? ['settings.env', ownSettingsFile] : ['settings.env']
  // If the environment variable SETTINGS_FILE names a file, only that file is read.
  const inFiles = Object.assign({}, ...(process.env.SETTINGS_FILE ? [process.env.SETTINGS_FILE] : files).map(read))
  return (/** @type {string} */ name, usual = '') => /** @type {string} */ (process.env[name] ?? inFiles[name] ?? usual)
}

/** @param {string} file */
function read(file) {
  let text = ''
  try {
    text = readFileSync(file, 'utf8')
  } catch (error) {
    end(`无法读取设置：${/** @type {Error} */ (error).message}`)
  }
  const line = text.split('\n').findIndex(isConflictMarker) + 1
  if (line) end(`${file} 第${line}行是 git 留下的冲突标记，其后的设置会失效。${remedyFor(file)}`)
  return parseEnv(text)
}

/**
 * True for the lines with which Git marks a conflict. `git pull --autostash` can leave them and still report success.
 * Node would ignore the settings below them, and a closed demo would be open again.
 *
 * @param {string} line
 */
export const isConflictMarker = (line) => /^([<|=>])\1{6}(\s|$)/.test(line)

/** @param {string} file */
const remedyFor = (file) =>
  file === 'settings.env'
    ? `请在 ${process.cwd()} 中运行 npm run move-settings：它把您自己的设置移到 ${ownSettingsFile}，以后更新不会再改动`
    : '请只留下您自己的设置，并删去标记'

/** @param {string} message */
function end(message) {
  console.error(message)
  process.exit(1)
}
