import { installPackages, runQuietlyOrExit as check } from './prepare.mjs'

installPackages()
await import('./types.mjs')
check('npx', 'prettier', '--check', '--log-level', 'warn', '.')
check('npx', 'eslint', '--max-warnings', '0', '.')
check('npx', 'vue-tsc', '--noEmit')
check(process.execPath, 'scripts/build.mjs')
check(process.execPath, 'scripts/size.mjs')
check('npx', 'eslint', '--config', 'scripts/oldestPhones.eslint.mjs', 'dist/app/assets')
check(process.execPath, 'scripts/check-phone.mjs')
check(process.execPath, 'scripts/bench.mjs', '--trial')

console.log('All checks passed.')
