/*
 * Runs the project's checks in order, from formatting to benchmarks, each as a command of its own.
 */
import { installPackages, runQuietlyOrExit } from './prepare.mjs'

/** Prints the step's name, and what its command says only if it fails. */
function check(step, command, ...args) {
  console.log(`${step}...`)
  runQuietlyOrExit(command, ...args)
}

installPackages()
// Imported only here because static imports would run before the packages are installed.
await import('./types.mjs')
check('Formatting', 'npx', 'prettier', '--check', '--log-level', 'warn', '.')
check('Lint', 'npx', 'eslint', '--max-warnings', '0', '.')
check('Types', 'npx', 'vue-tsc', '--noEmit')
check('Build', process.execPath, 'scripts/build.mjs')
check('Page size', process.execPath, 'scripts/size.mjs')
// Lints the pages in dist/app, so the build must have run before.
check('Oldest phones', 'npx', 'eslint', '--config', 'scripts/oldestPhones.eslint.mjs', 'dist/app/assets')
check('Phone projects', process.execPath, 'scripts/check-phone.mjs')
check('Benchmarks', process.execPath, 'scripts/bench.mjs', '--trial')

console.log('All checks passed.')
