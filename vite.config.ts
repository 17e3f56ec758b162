import vue from '@vitejs/plugin-vue'
import { VantResolver } from '@vant/auto-import-resolver'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import VueRouter from 'vue-router/vite'
import { readdirSync } from 'node:fs'
import { serveApi } from './scripts/serve-api.ts'

const productIds = readdirSync('products')
  .map((file) => file.replace('.ts', ''))
  .filter((name) => /^[a-z]+$/.test(name) && !['index', 'types'].includes(name))

export default defineConfig(({ isSsrBuild }) => ({
  resolve: { alias: { '@': import.meta.dirname } },
  plugins: [
    VueRouter({
      routesFolder: 'app/pages',
      dts: false,
      caseSensitive: true,
      // A family's pages answer for products only, not for /office/… or a mistyped address.
      extendRoute: (route) => {
        route.path = route.path.replace(/:projectId(?!\()/, `:projectId(${productIds.join('|')})`)
      },
    }),
    vue(),
    Components({ dts: false, dirs: [], resolvers: [VantResolver()] }),
    serveApi(),
  ],
  publicDir: 'app/public',
  build: isSsrBuild
    ? { outDir: 'dist/server', target: 'node20', rollupOptions: { input: 'server/main.ts' } }
    : { outDir: 'dist/app', target: 'es2020', cssCodeSplit: true, chunkSizeWarningLimit: 1200 },
}))
