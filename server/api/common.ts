import { products } from '../../products'
import { query } from '../calls/endpoint'
import { signedIn } from '../calls/guards'

/** The products that one can recommend, each with the words on its card. */
export const getMomentShareList = query(signedIn, {}, async () =>
  Object.values(products).map(({ projectId, title, intro }) => ({ projectId, text: `${title}：${intro}` })),
)
