/*
 * Reads the manifests of the built app, prints the compressed size of the home page and of the
 * largest link, and ends with exit code 1 if a limit is exceeded.
 */
import { readFileSync, statSync } from 'node:fs'

/** Limits that keep pages fast on a slow connection, where every file and every byte takes time. */
const max = { weightOfHome: 95_000, filesOfHome: 12, filesOfLink: 16 }

const read = (file) => JSON.parse(readFileSync(`dist/app/.vite/${file}`, 'utf8'))
const manifest = read('manifest.json')
const links = read('links.json')

/**
 * Follows static imports recursively, so a file that two others share appears twice; `home`
 * removes such duplicates with a Set.
 */
const filesOf = ({ file, css = [], imports = [] }) => [
  file,
  ...css,
  ...imports.flatMap((name) => filesOf(manifest[name])),
]
const weigh = (files) => files.reduce((sum, file) => sum + statSync(`dist/app/${file}.gz`).size, 0)
const inKilobytes = (weight) => `${(weight / 1000).toFixed(1)} kB`

const home = [...new Set(filesOf(manifest['index.html']))]
/**
 * The number of files decides and weight only breaks ties: 15 light files come before 14 heavy
 * ones.
 */
const heaviest = links
  .map(({ address, files }) => ({ address, files: [...home, ...files] }))
  .sort((one, other) => other.files.length - one.files.length || weigh(other.files) - weigh(one.files))[0]

console.log(`Home: ${home.length} files, ${inKilobytes(weigh(home))} of ${inKilobytes(max.weightOfHome)}`)
console.log(
  `Links: up to ${heaviest.files.length} files, ${inKilobytes(weigh(heaviest.files))} for ${heaviest.address}`,
)
// Reaching a limit is allowed: 12 files for the home page pass, 13 fail.
if (weigh(home) > max.weightOfHome || home.length > max.filesOfHome || heaviest.files.length > max.filesOfLink) {
  console.error('That is too much. Load parts that only few pages need with `lazyView` or `loadOnDemand`.')
  process.exit(1)
}
