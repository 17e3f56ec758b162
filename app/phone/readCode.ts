import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import program from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { scannedFormats } from '@/rules/codes'

/** Loads the WebAssembly program that recognizes bar codes and QR codes, and returns `readCode`. */
export async function loadCodeReader() {
  // By itself, `zxing-wasm` would load its program from another server, and never try again after a failure.
  const reply = await fetch(program)
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
  await prepareZXingModule({ overrides: { wasmBinary: await reply.arrayBuffer() }, fireImmediately: true })
  return readCode
}

const canvas = document.createElement('canvas')
const context = canvas.getContext('2d', { willReadFrequently: true })!

/** Reads the code in the part of the camera's picture that `object-fit: cover` leaves visible. */
async function readCode(video: HTMLVideoElement) {
  const scale = Math.min(video.videoWidth / video.clientWidth, video.videoHeight / video.clientHeight)
  canvas.width = video.clientWidth * scale
  canvas.height = video.clientHeight * scale
  if (!canvas.width || !canvas.height) return undefined
  context.drawImage(video, (canvas.width - video.videoWidth) / 2, (canvas.height - video.videoHeight) / 2)
  const picture = context.getImageData(0, 0, canvas.width, canvas.height)
  const [found] = await readBarcodes(picture, { formats: [...scannedFormats], maxNumberOfSymbols: 1 })
  return found?.text
}
