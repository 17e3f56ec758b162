import type { Plugin, Rolldown } from 'vite'
import { productsOfFolder } from './family-routes.ts'

const prefix = 'pages-of:'
/** Whether a module holds the pages of a folder, which are loaded together. */
export const isFolderOfPages = (id: string) => id.startsWith(prefix)
const importOfPage = /\(\) => import\('[^']*(\/app\/pages\/([^/']+)\/[^']+\.vue)'\)/g
/** Pages that people see first. They are bundled with the app itself, not with the other pages of their folder. */
const firstPages = ['/app/pages/office/home/main.vue', '/app/pages/office/login/login.vue']

/**
 * Puts the pages of each folder into one file: on a slow connection, a further file takes longer than a larger one.
 * Each route gets an object `{ load }` instead of an import function: the router would wait for the import before it
 * changes the page.
 */
export function bundlePagesByFolder(): Plugin {
  let isBuild = false
  const folders = new Map<string, string[]>()
  const partsOfPages = new Set<string>()

  return {
    name: 'pages-by-folder',
    config(_, { command, isSsrBuild }) {
      isBuild = command === 'build'
      if (!isBuild || isSsrBuild) return
      const groups = [
        { name: 'app', tags: ['$initial' as const], priority: 1 },
        // Code that several pages share. Without `test`, this file would also contain the phone app's plugins, which
        // browsers never need.
        { name: 'shared', minShareCount: 2, test: (id: string) => partsOfPages.has(id) },
      ]
      return { build: { rolldownOptions: { output: { codeSplitting: { groups } } } } }
    },
    transform(code, id) {
      if (!id.includes('vue-router/auto-routes')) return
      if (!code.match(importOfPage)) throw new Error('The router names its pages in another way than this build knows')
      if (!isBuild) return code.replace(importOfPage, '{ load: $& }')

      const routes = code
        .replace(importOfPage, (_, page: string, folder: string) => {
          const first = firstPages.indexOf(page)
          if (first >= 0) return `{ load: async () => first${first} }`
          const pages = folders.get(folder) ?? []
          folders.set(folder, [...pages, page])
          return `pageOf('${folder}', ${pages.length})`
        })
        // Leaves out the names of routes: the app opens pages only by their address.
        .replace(/^\s*name: '.*',$/gm, '')
      const loaders = [...folders.keys()].map((folder) => `'${folder}': () => import('${prefix}${folder}')`)
      return `${firstPages.map((page, index) => `import * as first${index} from '${page}'`).join('\n')}
        const folders = { ${loaders.join(', ')} }
        const pageOf = (folder, index) => ({ load: async () => (await folders[folder]()).pages[index] })
        ${routes}`
    },
    resolveId: (id) => (isFolderOfPages(id) ? id : undefined),
    load(id) {
      if (!isFolderOfPages(id)) return
      const pages = folders.get(id.slice(prefix.length))!
      return `${pages.map((page, index) => `import * as page${index} from '${page}'`).join('\n')}
        export const pages = [${pages.map((_, index) => `page${index}`).join(', ')}]`
    },
    buildEnd() {
      const add = (id: string) => {
        if (partsOfPages.has(id)) return
        partsOfPages.add(id)
        this.getModuleInfo(id)!.importedIds.forEach(add)
      }
      for (const folder of folders.keys()) add(`${prefix}${folder}`)
    },
    /**
     * Writes a list of the files that each page needs in addition to the app's own: the server adds preload links for
     * them.
     */
    generateBundle(_, bundle) {
      if (!this.environment.config.build.manifest) return
      // The server takes the first match, so the most specific folder comes first: the product's own, then its
      // family's, then the one of all products.
      const inOrder = [...folders].sort(
        ([one], [other]) => productsOfFolder(one).length - productsOfFolder(other).length,
      )
      const links = inOrder.flatMap(([folder, pages]) => {
        const files = filesOf(`${prefix}${folder}`, bundle)
        return pages.map((page) => ({ address: addressOf(page, folder), files }))
      })
      this.emitFile({ type: 'asset', fileName: '.vite/links.json', source: JSON.stringify(links) })
    },
  }
}

/** Returns a regular expression for the addresses of a page. */
const addressOf = (page: string, folder: string) =>
  page
    .replace(`/app/pages/${folder}`, `^/(${productsOfFolder(folder).join('|')})`)
    .replace(/\[\w+\]/g, '[^/]+')
    .replace(/\.vue$/, '$')

/** Returns the scripts and styles that an entry needs in addition to the app's own. */
function filesOf(entry: string, bundle: Rolldown.OutputBundle) {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
  const files = new Set<string>()
  function add(chunk: Rolldown.OutputChunk) {
    if (chunk.isEntry || files.has(chunk.fileName)) return
    for (const file of [chunk.fileName, ...chunk.viteMetadata!.importedCss]) files.add(file)
    chunk.imports.forEach((name) => add(bundle[name] as Rolldown.OutputChunk))
  }
  add(chunks.find(({ facadeModuleId }) => facadeModuleId === entry)!)
  return [...files]
}
