import { build, type Plugin, type Rolldown } from 'vite'
import { polyfilled, oldestBrowsers } from './oldestPhones.mjs'

const entry = 'filled-in'

/** Gives older phones the functions that they lack, in a file that no other phone asks for. */
export function polyfills(): Plugin {
  let file = ''
  return {
    name: 'polyfills',
    apply: (_, { command, isSsrBuild }) => command === 'build' && !isSsrBuild,
    async buildStart() {
      file = this.emitFile({ type: 'asset', name: `${entry}.js`, source: await bundleFunctions() })
    },
    generateBundle() {
      file = this.getFileName(file)
    },
    transformIndexHtml: () => [
      {
        tag: 'script',
        // `document.write` runs the file before the app's modules, which wait for the end of the document.
        children: `${polyfilled.join(' && ')} || document.write('<script src="/${file}"><\\/script>')`,
        injectTo: 'head',
      },
    ],
  }
}

async function bundleFunctions() {
  const inKebabCase = (name: string) => name.replace(/\B[A-Z]/g, '-$&').toLowerCase()
  const paths = polyfilled.map((name) => inKebabCase(name.replace('.prototype', '')).replace('.', '/'))
  const imports: Plugin = {
    name: entry,
    resolveId: (id) => (id === entry ? id : undefined),
    load: (id) => (id === entry ? paths.map((path) => `import 'core-js/stable/${path}'`).join('\n') : undefined),
  }
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [imports],
    build: { write: false, target: oldestBrowsers, rolldownOptions: { input: entry, output: { format: 'iife' } } },
  })
  return (built as Rolldown.RolldownOutput).output[0].code
}
