import vue from '@vitejs/plugin-vue'
import { VantResolver } from '@vant/auto-import-resolver'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import VueRouter from 'vue-router/vite'
import { existsSync, readdirSync } from 'node:fs'
import { limitRouteToProducts } from './scripts/family-routes.ts'
import { polyfills } from './scripts/polyfills.ts'
import { completeLicenses, licenseFile } from './scripts/licenses.ts'
import { oldestBrowsers } from './scripts/oldestPhones.mjs'
import { bundlePagesByFolder } from './scripts/pages-by-folder.ts'
import { serveApi } from './scripts/serve-api.ts'
import { usedIcons } from './scripts/used-icons.ts'

const vantStyles = readdirSync('node_modules/vant/es')
  .filter((name) => existsSync(`node_modules/vant/es/${name}/style/index.mjs`))
  .map((name) => `vant/es/${name}/style/index`)

export default defineConfig(({ command, mode, isSsrBuild }) => ({
  resolve: { alias: { '@': import.meta.dirname } },
  plugins: [
    VueRouter({
      routesFolder: 'app/pages',
      // Files that begin with a capital letter are parts of pages and have no address. The gallery of components is for
      // developers, so builds leave it out.
      exclude: ['**/[A-Z]*.vue', ...(command === 'build' ? ['app/pages/components/**'] : [])],
      dts: false,
      caseSensitive: true,
      extendRoute: limitRouteToProducts,
    }),
    bundlePagesByFolder(),
    // Pictures with addresses such as /lanhe/… come from the server and aren't bundled.
    // Removes comments from templates: a comment beside a component's only element would keep the element from getting
    // the class that the parent sets on the component.
    vue({
      template: { transformAssetUrls: { includeAbsolute: false }, compilerOptions: { comments: false } },
      // Neither the app nor its packages use Vue's options API, which would weigh 2 kB.
      features: { optionsAPI: false },
    }),
    Components({ dts: false, dirs: [], resolvers: [VantResolver()] }),
    serveApi(),
    polyfills(),
    usedIcons(),
    completeLicenses(),
  ],
  // Bundles all packages when the development server starts. If a page needed a new one later, Vite would reload the
  // app.
  optimizeDeps: { entries: ['index.html', 'app/**/*.vue'], include: ['vant/es', ...vantStyles] },
  publicDir: 'app/public',
  css: {
    postcss: {
      plugins: [
        {
          // Older iPhones ignore `overflow-wrap: anywhere`; `word-break: break-word` does the same there.
          postcssPlugin: 'break-long-words',
          Once(styles) {
            styles.walkDecls('overflow-wrap', (line) => {
              if (line.value === 'anywhere') line.cloneBefore({ prop: 'word-break', value: 'break-word' })
            })
          },
        },
      ],
    },
  },
  build: isSsrBuild
    ? {
        outDir: 'dist/server',
        target: 'node20',
        rollupOptions: { input: ['server/main.ts', 'server/database/recount.ts', 'server/database/copy.ts'] },
      }
    : {
        outDir: mode === 'phone' ? 'dist/phone' : 'dist/app',
        manifest: mode !== 'phone',
        license: { fileName: licenseFile },
        target: oldestBrowsers,
        cssCodeSplit: true,
        chunkSizeWarningLimit: 1200,
      },
}))
