/*
 * Checks what `cleanHtml` keeps and removes, and that senseless input can't keep it busy for long.
 * The first table pairs written HTML with the expected result; the second is timed against
 * ordinary text of similar length.
 */
import { expect, test } from 'vitest'
import { Refusal } from './refusal'
import { cleanHtml } from './richText'

test.each([
  ['<p>你好<script>alert(1)</script></p>', '<p>你好</p>'],
  ['<img src="/files/1/a.jpg" onerror="alert(1)">', '<img src="/files/1/a.jpg" />'],
  ['<img src="javascript:alert(1)">', '<img />'],
  ['<svg onload=alert(1)><circle /></svg>后', '后'],
  ['<iframe src="https://example.com"></iframe>后', '后'],
  ['<a href="javascript:alert(1)">链接</a>', '<a>链接</a>'],
  ['<p style="position:fixed;top:0;color:red">字</p>', '<p style="color:red">字</p>'],
  ['<p style="white-space: pre-wrap">a\t  b</p>', '<p style="white-space:pre-wrap">a\t  b</p>'],
  ['<p class="van-overlay">字</p><p class="hide">藏</p>', '<p>字</p><p class="hide">藏</p>'],
  ['<p style="color:expression(alert(1))">字</p>', '<p>字</p>'],
  [
    '<h2>标题</h2><ol><li>一</li></ol><td colspan="2">格</td>',
    '<h2>标题</h2><ol><li>一</li></ol><td colspan="2">格</td>',
  ],
  ['<ol start="3"><li>三</li></ol><ol start="三"></ol>', '<ol start="3"><li>三</li></ol><ol></ol>'],
  ['价格 < 5 元 & 更多', '价格 &lt; 5 元 &amp; 更多'],
])('%s becomes %s', (written, shown) => {
  expect(cleanHtml(written)).toBe(shown)
  // Cleaning its own result must change nothing: otherwise `&lt;` would become `&amp;lt;` when a
  // text is saved again.
  expect(cleanHtml(shown)).toBe(shown)
})

test.each([
  ['blanks', '<img src=' + ' '.repeat(100_000)],
  ['attributes', `<img ${'a=b '.repeat(25_000)}>`],
  ['opening brackets', '<'.repeat(100_000)],
  ['elements', '<b>'.repeat(33_000)],
])('cleaning a text with endless %s takes about as long as any other', (_, senseless) => {
  const timeOf = (html: string) => {
    const start = performance.now()
    try {
      cleanHtml(html)
    } catch (error) {
      // Nested elements are refused beyond 100 levels, which is a quick end, too. Other errors
      // fail the test.
      expect(error).toBeInstanceOf(Refusal)
    }
    return performance.now() - start
  }
  // 28 characters repeated 3,500 times make 98,000, about as many as each senseless text has.
  const usual = '<p style="color: red">你好</p>'.repeat(3_500)
  // An untimed first run, so that warming up doesn't distort the comparison.
  timeOf(usual)
  expect(timeOf(senseless)).toBeLessThan(30 * timeOf(usual))
})
