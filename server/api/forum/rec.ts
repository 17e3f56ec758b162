/*
 * Answers questions about help posts from the `helpPosts` array, without the database and without
 * a sign-in: a short list for one product, or one post by its id.
 */
import { products } from '../../../products'
import { helpPosts } from '../../content'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyone } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'

const projectId = fields.productId

/**
 * The `!` relies on `fields.productId` accepting only keys of `products`; with another value,
 * reading `title` would throw.
 */
export const getStatByProject = query(anyone, { projectId }, async (_, { projectId }) => ({
  project: { projectId, projectName: products[projectId]!.title },
}))

/** Questions and answers about one product, including those that concern all products. */
export const getListByProject = query(anyone, { projectId }, async (_, { projectId }) => ({
  list: helpPosts
    .filter(({ folder }) => folder === projectId || folder === 'shared')
    .map(({ recId, subject, typeName, postDate }) => ({ recId, subject, typeName, postDate })),
}))

export const getInfo = query(anyone, { recId: fields.id }, async (_, { recId }) => {
  const post = helpPosts.find((each) => each.recId === recId)
  if (!post) refuseGone('这篇问答不存在或已被删除')
  // Only `folder` is held back, so a field added to the posts appears in this reply by itself.
  const { folder: _folder, ...shown } = post
  return shown
})
