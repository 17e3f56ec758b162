import { expect, test } from 'vitest'
import { formSign } from '../../rules/formSign'
import { pictures } from './pictures'

test.each([
  ['form_icon/1.png', 200],
  [`form_icon/${formSign(6)}.png`, 200],
  ['cash_share.jpg@!wh200', 200],
  // Each name is drawn once and kept: no picture may have endless names.
  ['form_icon/01.png', 404],
  ['form_icon/99.png', 404],
  ['nothing_share.png', 404],
])('the picture %s is answered with %i', async (name, status) => {
  expect((await pictures.request(`/lanhe/${name}`)).status).toBe(status)
})
