/*
 * Answers a request with a text drawn as a QR code in a PNG image.
 */
import { generate } from 'lean-qr'
import { toPngBuffer } from 'lean-qr/extras/node_export'

/**
 * Black on white, ten pixels for each module. The margin of four modules is the quiet zone that
 * scanners need to find the code.
 */
const look = { on: [0, 0, 0, 255], off: [255, 255, 255, 255], scale: 10, padX: 4, padY: 4 } as const

/**
 * The same text gives the same image, so a browser may keep it for a day; `private` keeps shared
 * caches from storing it.
 */
export const qrImage = (text: string) =>
  new Response(toPngBuffer(generate(text), look) as BodyInit, {
    headers: { 'content-type': 'image/png', 'cache-control': 'private, max-age=86400' },
  })
