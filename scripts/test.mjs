import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startPostgres } from './postgres.mjs'
import { installChromium, installPackages, installPostgres } from './prepare.mjs'

installPackages()
installChromium()
const programs = installPostgres()
if (!programs && process.env.CI) throw new Error('PostgreSQL could not be installed')
if (!programs) console.log('No PostgreSQL here: the server is tested with the embedded database only.')

// Ctrl-C reaches the tests as well; what was started for them is stopped once they have ended.
process.on('SIGINT', () => {})

const postgres = programs && (await startPostgres(programs))
const folder = mkdtempSync(join(tmpdir(), 'dizi-tests-'))
const report = join(folder, 'report.json')
try {
  const tests = spawn(
    process.execPath,
    [
      'node_modules/vitest/vitest.mjs',
      'run',
      '--reporter=default',
      '--reporter=json',
      `--outputFile.json=${report}`,
      ...process.argv.slice(2),
    ],
    { stdio: 'inherit', env: { ...process.env, TEST_DATABASE_URL: postgres?.url } },
  )
  const [status] = await once(tests, 'exit')
  process.exitCode = status ?? 1
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  console.log(`${numPassedTests} passed, ${numFailedTests} failed`)
} finally {
  await postgres?.stop()
  rmSync(folder, { recursive: true })
}
