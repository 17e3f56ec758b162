/*
 * Holds up one large picture and checks that a small one is drawn meanwhile, but a second large
 * one is not.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { processPicture } from './redraw'

/**
 * With 2100 rows, a width of 3000 gives 6.3 million pixels, above the limit of 6 million, and 2000
 * gives 4.2 million.
 */
const pictureOf = (width: number) =>
  sharp({ create: { width, height: 2100, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()

test('large pictures wait for each other, and small ones for none of them', async () => {
  const [large, small] = await Promise.all([pictureOf(3000), pictureOf(2000)])
  const drawn: string[] = []
  let finish = () => {}
  let first: Promise<void> | undefined
  await new Promise<void>((begin) => {
    first = processPicture(large, () => {
      begin()
      return new Promise((resolve) => (finish = resolve))
    })
  })
  const second = processPicture(large, async () => drawn.push('large'))
  await processPicture(small, async () => drawn.push('small'))
  finish()
  await Promise.all([first, second])
  expect(drawn).toEqual(['small', 'large'])
})
