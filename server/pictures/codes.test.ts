/*
 * Checks the drawn codes in two ways: a real decoder reads them back, and the darkness of the
 * bottom strip shows where the number stands.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { scannedFormats } from '../../rules/codes'
import { barCodeResponse } from './codes'

const program = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm')
// The reader is another WebAssembly program than the writer, so it gets its own local copy before
// the first scan.
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(program)).buffer } })

// Bars take up to 24 ASCII characters: the third text has 36, and the last two aren't ASCII.
test.each([
  ['6901234567892', 'Code128'],
  ['A-100001 #b', 'Code128'],
  ['a code that is far too long for bars', 'QRCode'],
  ['货架三号', 'QRCode'],
  ['长'.repeat(100), 'QRCode'],
])('a scanner reads "%s" from the picture', async (text, format) => {
  const picture = await (await barCodeResponse(text)).blob()
  expect(await readBarcodes(picture, { formats: [...scannedFormats] })).toMatchObject([{ text, format }])
})

test('the number is shown below the bars', async () => {
  const picture = await (await barCodeResponse('6901234567892')).arrayBuffer()
  const { width, height } = await sharp(picture).metadata()
  // Lowest sample in a strip at the bottom, a quarter of the picture wide: near 255 is blank, near
  // 0 is ink.
  const darkest = async (left: number) => {
    const part = sharp(picture).extract({ left, top: height - 40, width: width >> 2, height: 40 })
    return Math.min(...(await part.raw().toBuffer()))
  }
  // The bars are wider than the number: none of them may reach down to it.
  expect(await darkest(0)).toBeGreaterThan(200)
  expect(await darkest(width >> 1)).toBeLessThan(50)
})
