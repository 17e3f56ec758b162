// Ends with one clear line if package.json doesn't accept this version of Node.
const { engines } = require('../package.json')

const [major, minor] = process.versions.node.split('.').map(Number)

/** @param range "^20.19.0" for later versions of Node 20, or ">=22.12.0" for all later versions */
function isWithin(range) {
  const [fromMajor, fromMinor] = range.match(/\d+/g).map(Number)
  return major === fromMajor ? minor >= fromMinor : range.startsWith('>=') && major > fromMajor
}

if (!engines.node.split(' || ').some(isWithin)) {
  console.error(
    `dizi can't run on Node ${process.versions.node} (${process.execPath}). Install a newer one from https://nodejs.org.`,
  )
  process.exit(1)
}
