/*
 * Cuts a tall picture with `drawForPrinting` and checks by its shades that no rows are lost, then
 * has `notePdf` place the parts while a spy notes where each one goes.
 */
import PDFDocument from 'pdfkit'
import sharp from 'sharp'
import { afterEach, expect, test, vi } from 'vitest'
import { notePdf } from './pdf'
import { drawForPrinting } from './pictures'

afterEach(() => vi.restoreAllMocks())

test('a long screenshot is printed in parts that lack nothing and don’t cover each other', async () => {
  // Each row is darker than the one above it.
  const rows = Buffer.from(Array.from({ length: 250 }, (_, row) => 250 - row))
  // Each of the 250 shades becomes 24 rows high.
  const stretched = sharp(rows, { raw: { width: 1, height: 250, channels: 1 } }).resize(500, 6000, { fit: 'fill' })
  const parts = await drawForPrinting(await stretched.png().toBuffer())
  const shades = await Promise.all(parts.map(async (part) => (await sharp(part).stats()).channels[0]!))
  expect(shades.length).toBeGreaterThan(3)
  expect(shades[0]!.max).toBeGreaterThan(245)
  // `slice(1)` shifts the index, so `shades[index]` is the part before. Each part must start
  // lighter than the previous one ends, which means that they overlap.
  for (const [index, { max }] of shades.slice(1).entries()) expect(max).toBeGreaterThan(shades[index]!.min)
  expect(shades.at(-1)!.min).toBeLessThan(5)

  const places: { page: number; left: unknown; top: number }[] = []
  // Taken before the spy replaces it, or the call below would run into itself.
  const { image } = PDFDocument.prototype as PDFKit.PDFDocument
  vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'image').mockImplementation(function (
    this: PDFKit.PDFDocument,
    ...given: unknown[]
  ) {
    // Noted before drawing, because `image` moves `y`.
    places.push({ page: this.bufferedPageRange().count, left: given[1], top: this.y })
    return image.apply(this, given as never)
  })
  const pictures = [parts, parts.slice(0, 1)].map((parts) => ({ caption: '附件：', parts, height: 300 }))
  await notePdf({ teamName: '工地', title: '付款', head: {}, titles: [], lines: [], numbers: [], foot: {}, pictures })
  expect(places).toHaveLength(parts.length + 1)
  for (const { page, left, top } of places) {
    expect(top + 300).toBeLessThan(842 - 35)
    // Each place also finds itself, so exactly one match means that nothing covers it.
    const covered = places.filter(
      (other) => other.page === page && other.left === left && Math.abs(other.top - top) < 299,
    )
    expect(covered).toHaveLength(1)
  }
})
