import { readFileSync, statSync } from 'node:fs'

/** What the first visit loads may weigh, in bytes on their way: many phones are on a poor line. */
const most = 120_000
const firstPages = ['index.html', 'app/pages/office/login/login.vue', 'app/pages/office/home/main.vue']

const manifest = JSON.parse(readFileSync('dist/app/.vite/manifest.json', 'utf8'))
const files = new Set()
const seen = new Set()
function load(name) {
  if (seen.has(name)) return
  seen.add(name)
  const { file, css = [], imports = [] } = manifest[name]
  for (const each of [file, ...css]) files.add(each)
  imports.forEach(load)
}
firstPages.forEach(load)

const sizes = [...files].map((file) => ({ file, size: statSync(`dist/app/${file}.gz`).size }))
const sum = sizes.reduce((total, { size }) => total + size, 0)
console.log(`First page: ${(sum / 1000).toFixed(1)} kB of ${most / 1000} kB`)
if (sum > most) {
  for (const { file, size } of sizes.sort((a, b) => b.size - a.size)) console.error(`${size}\t${file}`)
  process.exit(1)
}
