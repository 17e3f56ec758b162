import { expect, test } from 'vitest'
import { pictures } from './pictures'

test.each([
  ['form_icon/1.png', 200],
  ['form_icon/48.png', 200],
  ['cash_share.jpg@!wh200', 200],
  // Finished pictures are cached by name. If other names for them were accepted, such as 01 for 1, anybody could fill
  // the memory.
  ['form_icon/01.png', 404],
  ['form_icon/99.png', 404],
  ['nothing_share.png', 404],
])('the picture %s is answered with %i', async (name, status) => {
  expect((await pictures.request(`/lanhe/${name}`)).status).toBe(status)
})
