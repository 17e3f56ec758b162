// Ends with one clear line on an older Node than package.json asks for. package.json loads this file before the commands of
// a new clone, because Node 12 can't even read those.
const { engines } = require('../package.json')

const [major, minor] = engines.node.match(/\d+/g).map(Number)
const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number)
if (ownMajor < major || (ownMajor === major && ownMinor < minor)) {
  console.error(`dizi needs Node ${major}.${minor} or later, but ${process.execPath} is Node ${process.versions.node}.`)
  process.exit(1)
}
