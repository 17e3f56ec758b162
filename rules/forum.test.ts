/*
 * Checks that help posts are grouped by their cleaned type and numbered within it.
 */
import { expect, test } from 'vitest'
import { groupHelpPosts } from './forum'

test('types that differ only in blanks or numbering are one group, in the order of the posts', () => {
  const posts = [
    ['2. 客户', '新增'],
    ['常见问题', '登录'],
    ['3.客 户', '删除'],
  ].map(([typeName, subject]) => ({ typeName, subject }))
  // 删除 gets number 2 although a post of another type stands between.
  expect(groupHelpPosts(posts)).toEqual([
    {
      typeName: '客户',
      itemList: [
        { typeName: '客户', subject: '1. 新增' },
        { typeName: '客户', subject: '2. 删除' },
      ],
    },
    { typeName: '常见问题', itemList: [{ typeName: '常见问题', subject: '1. 登录' }] },
  ])
})
