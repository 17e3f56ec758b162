import * as v from 'valibot'
import { isProduct, products, productsByGroup } from '../../../products'
import { introductions } from '../../content'
import { query } from '../../endpoint'
import { anyone } from '../../guards'

/** What the suite offers, in the groups in which people look for it. */
export const getListByGroup = query(anyone, {}, async () =>
  productsByGroup.map(({ name, products }) => ({
    projectGroup: name,
    itemList: products.map(({ projectId, title, intro, color }) => ({
      projectId,
      projectName: title,
      intro,
      bgColor: color,
      ifValue: 'Y' as const,
    })),
  })),
)

export const getInfo = query(
  anyone,
  { projectId: v.pipe(v.string('请选择产品'), v.check(isProduct, '没有这个产品')) },
  async (_, { projectId }) => {
    const { title, intro, color } = products[projectId]!
    const detail2 = introductions[projectId] ?? `<p>${intro}</p>`
    return { projectId, projectName: title, intro, bgColor: color, detail2 }
  },
)
