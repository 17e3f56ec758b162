import { installPackages, run } from './prepare.mjs'

installPackages()
await import('./types.mjs')
run('npx', 'prettier', '--check', '--log-level', 'warn', '.')
run('npx', 'eslint', '.')
run('npx', 'vue-tsc', '--noEmit')
run(process.execPath, 'scripts/build.mjs')
run(process.execPath, 'scripts/size.mjs')
run('npx', 'eslint', '--config', 'scripts/oldestPhones.eslint.mjs', 'dist/app/assets')
run(process.execPath, 'scripts/check-phone.mjs')
run(process.execPath, 'scripts/bench.mjs', '--trial')
