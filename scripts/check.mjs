import { installPackages, runOrExit } from './prepare.mjs'

installPackages()
await import('./types.mjs')
runOrExit('npx', 'prettier', '--check', '--log-level', 'warn', '.')
runOrExit('npx', 'eslint', '.')
runOrExit('npx', 'vue-tsc', '--noEmit')
runOrExit(process.execPath, 'scripts/build.mjs')
runOrExit(process.execPath, 'scripts/size.mjs')
runOrExit('npx', 'eslint', '--config', 'scripts/oldestPhones.eslint.mjs', 'dist/app/assets')
runOrExit(process.execPath, 'scripts/check-phone.mjs')
runOrExit(process.execPath, 'scripts/bench.mjs', '--trial')
