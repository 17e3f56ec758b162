import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium, installFaketime, installPackages, installPostgres, installWebKit } from './prepare.mjs'

installPackages()
/** Says what the tests do without a program. In CI, all programs must be there. */
function reportMissing(program, consequence) {
  if (process.env.CI) throw new Error(`${program} could not be installed`)
  console.log(`${program} is not installed: ${consequence}`)
}

if (!(await installChromium())) reportMissing('Chromium', 'the end-to-end tests are left out.')
if (!installPostgres()) reportMissing('PostgreSQL', 'the server is only tested with the embedded database.')
if (!installWebKit()) reportMissing('WebKit', 'the test of the app on iPhones is left out.')

const args = process.argv.slice(2)
const command = [process.execPath, 'node_modules/vitest/vitest.mjs', 'run']
// With `--on`, the program "faketime" makes the tests believe that it is another day. Browsers can't run like that, so
// the end-to-end tests are left out.
if (args[0] === '--on') {
  installFaketime()
  command.unshift('faketime', args.splice(0, 2)[1])
  command.push('--project=!journeys')
  process.env.TZ = 'Asia/Shanghai'
}

// Ctrl-C reaches the tests as well: wait until they have cleaned up.
process.on('SIGINT', () => {})

const folder = mkdtempSync(join(tmpdir(), 'dizi-tests-'))
const report = join(folder, 'report.json')
try {
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const [program, ...rest] = [...command, ...reporters, ...args]
  const tests = spawn(program, rest, { stdio: 'inherit' })
  const [status, signal] = await once(tests, 'exit')
  if (signal) throw new Error(`The tests were stopped from outside (${signal})`)
  process.exitCode = status
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
  // A file that fails before its first test counts as one failed test.
  const failedFiles = testResults.filter(
    (file) => file.status === 'failed' && !file.assertionResults.some((test) => test.status === 'failed'),
  )
  const failed = numFailedTests + failedFiles.length
  console.log(`${numPassedTests} passed, ${failed || Number(process.exitCode !== 0)} failed`)
} finally {
  rmSync(folder, { recursive: true })
}
