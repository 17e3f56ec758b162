// Runs a script of this folder: `node scripts/run.cjs build` runs build.mjs. Checks the version of Node first: an older
// one may fail to read the script, and then only reports a SyntaxError.
require('./nodeVersion.cjs')

const [node, , name, ...args] = process.argv
process.argv = [node, `${__dirname}/${name}.mjs`, ...args]
// With `import`, a script that waits forever would end as if it had succeeded.
require('node:module').runMain()
