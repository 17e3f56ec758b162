/*
 * Answers anybody's questions about the products from constants in the code, without reading the
 * database. Results use the field names that callers expect, so a product's title goes out as
 * projectName and its color as bgColor.
 */
import { products, offeredProductsByGroup } from '../../../products'
import { testimonials, introductions } from '../../content'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyone } from '../../calls/guards'
import { miniProgramOriginalIdOf } from '../../external/customerService'
import { introductionVideoFileName } from '../../web/videos'

/** All products on offer, by group. */
export const getListByGroup = query(anyone, {}, async () =>
  offeredProductsByGroup.map(({ name, products }) => ({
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

/**
 * Shared by the calls that need a real product. getVideo checks plain text instead, because it
 * also accepts "office", which is no product.
 */
const ofProduct = { projectId: fields.productId }

/**
 * A product without testimonials gives an empty list, not an error.
 */
export const getFeedbackList = query(anyone, ofProduct, async (_, { projectId }) => testimonials[projectId] ?? [])

/** The file name of the video that introduces the product, or the whole app ("office"); "" without one. */
export const getVideo = query(anyone, { projectId: fields.requiredText('产品', 20) }, async (_, { projectId }) =>
  introductionVideoFileName(projectId),
)

export const getInfo = query(anyone, ofProduct, async (_, { projectId }) => {
  // The assertion relies on fields.productId admitting just the keys of products.
  const { title, intro, color } = products[projectId]!
  // Without a longer introduction, the short one is wrapped in a paragraph, so that detail2 is
  // HTML either way.
  const detail2 = introductions[projectId] ?? `<p>${intro}</p>`
  return {
    projectId,
    projectName: title,
    intro,
    bgColor: color,
    detail2,
    introVideoFileId: introductionVideoFileName(projectId),
    wxappOriId: miniProgramOriginalIdOf(projectId),
  }
})
