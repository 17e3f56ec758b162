import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import sharp from 'sharp'
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer'

const program = createRequire(import.meta.url).resolve('zxing-wasm/writer/zxing_writer.wasm')
// By default, the package would download its WebAssembly program from the internet.
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(program)).buffer } })

/** True for texts that a phone can read from a bar code: up to 24 ASCII characters. All others become a QR code. */
const fitsBars = /^[\x20-\x7e]{1,24}$/

/** A picture of the text as a bar code or, if it is too long or not ASCII, as a QR code. */
export const barCodeResponse = (text: string) => (fitsBars.test(text) ? draw(text, 'Code128', 4) : qrCodeResponse(text))
export const qrCodeResponse = (text: string) => draw(text, 'QRCode', 10)

async function draw(text: string, format: 'Code128' | 'QRCode', scale: number) {
  // The text below the bars is drawn with the package's own bitmap font. QR codes have none.
  const { image, error } = await writeBarcode(text, { format, scale, addHRT: true })
  if (!image) throw new Error(error)
  const edge = 4 * scale
  const picture = sharp(await image.arrayBuffer())
    .extend({ top: edge, bottom: edge, left: edge, right: edge, background: 'white' })
    .jpeg({ quality: 90 })
  return new Response((await picture.toBuffer()) as BodyInit, {
    headers: { 'content-type': 'image/jpeg', 'cache-control': 'private, max-age=86400' },
  })
}
