import * as v from 'valibot'
import { offeredProducts } from '../../products'
import { maxCodeLength } from '../../rules/codes'
import { query, view } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { anyone, signedIn } from '../calls/guards'
import { signAddress } from '../calls/signedAddress'
import { barCodeResponse } from '../pictures/codes'

/** Products that people can recommend to others, each with the title of the card that they share. */
export const getMomentShareList = query(signedIn, {}, async () =>
  offeredProducts.map(({ projectId, title, intro }) => ({ projectId, text: `${title}：${intro}` })),
)

/** Barcode as an image, to be scanned from the screen or printed. */
export const getBarCode = view(anyone, { code: fields.requiredText('编码', maxCodeLength) }, (_context, { code }) =>
  barCodeResponse(code),
)

/**
 * Signs an address of this server, so that it opens without a session for some minutes. The print preview needs this:
 * it is an `<iframe>`, and these have no session on phones.
 */
export const signLink = query(
  signedIn,
  { address: v.pipe(fields.requiredText('地址', 1000), v.startsWith('/', '地址不正确')) },
  async ({ userId }, { address }) => signAddress(address, userId),
)
