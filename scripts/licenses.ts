import type { Plugin } from 'vite'
import { readFileSync } from 'node:fs'

export const licenseFile = 'licenses.md'

const read = (path: string) => readFileSync(`node_modules/${path}`, 'utf8').trim()

/**
 * Completes the list of licenses that Vite writes. It lacks the polyfills, the C++ library inside the code scanner, the
 * phone apps' native libraries and some notices.
 */
export function completeLicenses(): Plugin {
  return {
    name: 'complete-licenses',
    apply: (_, { command, isSsrBuild }) => command === 'build' && !isSsrBuild,
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const list = bundle[licenseFile]
        if (list?.type !== 'asset') throw new Error(`Vite has not written ${licenseFile}`)
        list.source = `${String(list.source).replace(mozillaHeading, addSource)}\n${otherParts()}`
      },
    },
  }
}

/** Headings of packages under the Mozilla Public License, which requires a link to the source code. */
const mozillaHeading = /^## (\S+) - (\S+) \(MPL-2\.0\)$/gm

function addSource(heading: string, name: string, version: string) {
  const { repository } = JSON.parse(read(`${name}/package.json`))
  return `${heading}\n\nSource code of version ${version}: ${repository.url.replace(/^git\+|\.git$/g, '')}`
}

const otherParts = () => `
## Notices of echarts

${read('echarts/NOTICE')}

${read('echarts/licenses/LICENSE-d3')}

## core-js (MIT)

${read('core-js/LICENSE')}

## zxing-cpp (Apache-2.0)

Part of zxing-wasm, from https://github.com/zxing-cpp/zxing-cpp. The license has the same text as that of echarts.

## Libraries in the Android and iOS apps

The build of the phone apps adds libraries that are not listed above. Under the Apache License 2.0, whose text stands at
echarts: AndroidX, Material Components, Kotlin and its coroutines, Gson, OkHttp and Okio, Apache Cordova. Under the MIT
License: Capacitor's and Ionic's native libraries, the Brotli decoder. Under their makers' own terms: Google Play services
and app updates, WeChat's SDK.
`
