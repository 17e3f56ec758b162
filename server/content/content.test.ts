import { expect, test } from 'vitest'
import { isProduct, offeredProducts } from '../../products'
import { articles, exams, helpPosts, introductions } from '.'
import { parseExam } from './exams'
import { parseTextFile } from './textFile'

test('help posts and articles have unique ids, and those that pages link to exist', () => {
  const posts = helpPosts.map(({ recId }) => recId)
  const pages = articles.map(({ pageId }) => pageId)
  expect(posts).toEqual([...new Set(posts)])
  expect(pages).toEqual([...new Set(pages)])
  expect(posts).toEqual(expect.arrayContaining(['100330', '100254']))
  expect(pages).toContain('100011')
})

test('every offered product has an introduction, and exams and help posts belong to existing products', () => {
  expect(Object.keys(introductions).sort()).toEqual(offeredProducts.map(({ projectId }) => projectId).sort())
  const named = [...Object.keys(exams), ...helpPosts.map(({ folder }) => folder)]
  expect(named.filter((name) => name !== 'shared' && !isProduct(name))).toEqual([])
})

test('an error in a text names its file', () => {
  expect(parseTextFile('a.md', '编号：7\r\n标题: 1:1\r\n\r\n**好**', ['编号', '标题'])).toMatchObject({
    heading: { 编号: '7', 标题: '1:1' },
    html: '<p><strong>好</strong></p>\n',
  })
  expect(() => parseTextFile('a.md', '编号: 7\n\n正文', ['编号', '标题'])).toThrow('a.md: "标题"')
  expect(() => parseExam('b.md', '## 问\n- [ ] 甲\n- [ ] 乙')).toThrow('b.md: "问"')
})
