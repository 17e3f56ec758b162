// Ends with one clear line if Node is older than package.json asks for. Every command loads this file first: an older
// Node may fail to read the command's own file, and then only reports a SyntaxError.
const { engines } = require('../package.json')

const [major, minor] = engines.node.match(/\d+/g).map(Number)
const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number)
if (ownMajor < major || (ownMajor === major && ownMinor < minor)) {
  console.error(
    `dizi needs Node ${major}.${minor} or later, but ${process.execPath} is Node ${process.versions.node}. Install a newer one from https://nodejs.org.`,
  )
  process.exit(1)
}
