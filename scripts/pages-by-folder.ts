import type { Plugin } from 'vite'

const prefix = 'pages-of:'
const importOfPage = /import\('[^']*\/app\/pages\/([^/']+)\/([^']+\.vue)'\)/g
/** They are opened first, and wait for no table. */
const firstPages = /^(office\/home\/main|office\/login\/login)\.vue$/

/**
 * Every visit loads the table of all routes. Naming the script of each page in it, and what that needs, would soon
 * cost more than the first page itself, so a folder's scripts are named in a table of their own that loads when one
 * of its pages is opened.
 */
export function pagesByFolder(): Plugin {
  return {
    name: 'pages-by-folder',
    apply: 'build',
    transform(code, id) {
      if (!id.includes('vue-router/auto-routes')) return
      const folders = new Set<string>()
      const routes = code
        .replace(importOfPage, (direct, folder: string, page: string) => {
          if (firstPages.test(`${folder}/${page}`)) return direct
          folders.add(folder)
          return `pageOf('${folder}', '${page}')`
        })
        // Nobody opens a page by these names.
        .replace(/^\s*name: '.*',$/gm, '')
      const tables = [...folders].map((folder) => `'${folder}': () => import('${prefix}${folder}')`)
      return `import { openAmong } from '/app/shell/pagesAhead'
        const tables = { ${tables.join(', ')} }
        const pageOf = (folder, page) => openAmong(tables[folder], \`/app/pages/\${folder}/\${page}\`)
        ${routes}`
    },
    resolveId: (id) => (id.startsWith(prefix) ? id : undefined),
    load(id) {
      if (!id.startsWith(prefix)) return
      const folder = id.slice(prefix.length).replace(/[[\]]/g, '\\$&')
      return `export const pages = import.meta.glob(${JSON.stringify(`/app/pages/${folder}/**/[a-z]*.vue`)})`
    },
  }
}
