import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'

const endpointFiles = readdirSync('server/api', { recursive: true })
  .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  .map((file) => file.slice(0, -3).replaceAll('\\', '/'))
  .sort()

const vantComponents = Object.keys(await import('vant')).filter((name) => /^[A-Z]/.test(name) && name !== 'Lazyload')

mkdirSync('.types', { recursive: true })

// Types of all endpoints by the path of their file: the app derives its requests from them.
writeFileSync(
  '.types/api.ts',
  `export interface Api {\n${endpointFiles.map((file) => `  '${file}': typeof import('../server/api/${file}')\n`).join('')}}\n`,
)

// Declares Vant's components for the type check: templates use them without importing them.
writeFileSync(
  '.types/vant.d.ts',
  `export {}\ndeclare module 'vue' {\n  interface GlobalComponents {\n${vantComponents
    .map((name) => `    Van${name}: typeof import('vant')['${name}']\n`)
    .join('')}  }\n}\n`,
)
