/*
 * Bundles a server file with Vite into `dist`, then runs it by importing the result.
 */
import { basename } from 'node:path'
import { pathToFileURL } from 'node:url'
import { installPackages } from './prepare.mjs'

/** Runs a file that uses the server's own code. */
export async function runOnServer(file) {
  installPackages()
  // Imported only now, because Vite is itself one of the packages installed above.
  const { build } = await import('vite')
  const name = basename(file, '.ts')
  const outDir = `dist/${name}`
  await build({ logLevel: 'warn', build: { ssr: file, outDir, rollupOptions: { input: file } } })
  await import(pathToFileURL(`${outDir}/${name}.js`))
}
