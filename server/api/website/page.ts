/*
 * Serves the website's articles from a list held in memory, without the database and to visitors
 * who aren't signed in.
 */
import * as v from 'valibot'
import { articleKinds, type ArticleKind } from '../../../rules/news'
import { articles } from '../../content'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyone } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'

const pageType = v.picklist(Object.keys(articleKinds) as ArticleKind[], '没有这个栏目')

/**
 * Pages count from 1: page 2 with 10 rows takes positions 10 to 19. A page past the end gives an
 * empty list.
 */
export const getList = query(anyone, { pageType, ...fields.paging }, async (_, { pageType, page, rows }) => ({
  list: articles
    .filter((article) => article.pageType === pageType)
    .slice((page - 1) * rows, page * rows)
    .map(({ pageId, articleTitle, postDate }) => ({ pageId, articleTitle, postDate })),
}))

export const getInfo = query(anyone, { pageId: fields.id }, async (_, { pageId }) => {
  const article = articles.find((each) => each.pageId === pageId)
  if (!article) refuseGone('这篇文章不存在或已被删除')
  return article
})
