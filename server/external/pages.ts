import { Hono } from 'hono'
import { html } from 'hono/html'
import { samplePeople } from '../demo/shared/people'
import { codeOfSamplePerson, maySignInAsSample, sentMessages, requireStandIns } from './standIns'

/**
 * Pages that simulate external services: /outside/wechat signs in as a sample person, /outside lists messages and
 * printed notes that would have been sent.
 */
export const standInPages = new Hono()
// Hono runs handlers in the order of their registration, so this must stay above the routes. The
// pattern covers `/outside` itself too.
standInPages.use('/outside/*', requireStandIns)

standInPages.get('/outside', (context) =>
  context.html(
    frame(
      '已发出的内容',
      html`<p>这台服务器没有连接外部服务，下面是本来会发出的短信、通知和打印件。</p>
        ${sentMessages.map(
          ({ at, kind, to, text, address }) =>
            html`<article>
              <b>${kind}</b> → ${to} <small>${at.toLocaleString('zh-CN')}</small>
              ${address ? html`<a href="${address}">${text}</a>` : html`<pre>${text}</pre>`}
            </article>`,
        )}
        ${sentMessages.length ? '' : html`<p>还没有内容。</p>`}`,
    ),
  ),
)

standInPages.get('/outside/wechat', (context) => {
  // `/center` passes the pattern below, but `//other.example` doesn't: a browser would take that
  // for another host.
  const { returnTo = '', state = '' } = context.req.query()
  // Return to this app only: otherwise a link could send the code to another website.
  if (!/^\/[a-z]/.test(returnTo) || !maySignInAsSample()) return context.notFound()
  // With `returnTo` `/login`, subject `a` and state `12`, this gives
  // `/login?code=sample-person-a&state=12`. `samplePersonOf` finds the person by that code.
  const address = (subject: string) =>
    `${returnTo}?${new URLSearchParams({ code: codeOfSamplePerson(subject), state })}`
  return context.html(
    frame(
      '以谁的身份登录？',
      html`<p>这台服务器没有连接微信，请选择一位示例人员。</p>
        ${samplePeople.map(({ subject, userName, about }) => html`<a href="${address(subject)}">${userName}<small>${about}</small></a>`)}`,
    ),
  )
})

/** An invented map tile: two streets, and the coordinates of the tile as text. */
standInPages.get('/outside/tile', (context) => {
  const { z, x, y } = context.req.query()
  // `html` escapes the three values from the query, so they can't add markup to the picture.
  const tile = html`<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256">
    <path d="M0 0H256V256" fill="#f2efe9" stroke="#c9c4b8" />
    <path d="M0 0V256H256" fill="#f2efe9" />
    <path d="M0 90H256M170 0V256" stroke="#fff" stroke-width="14" />
    <text x="12" y="240" fill="#969799" font-size="12" font-family="sans-serif">示例地图 ${z}/${x}/${y}</text>
  </svg>`
  // `context.html` would declare a web page, which browsers don't show as an image.
  return context.body(String(tile), 200, { 'content-type': 'image/svg+xml' })
})

/**
 * `content` must come from `html`: a plain string would be escaped, and its tags would show as
 * text.
 */
const frame = (title: string, content: unknown) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <title>${title}</title>
      <style>
        body {
          font:
            16px/1.6 system-ui,
            sans-serif;
          max-width: 640px;
          margin: 0 auto;
          padding: 16px;
          color: #323233;
        }
        a {
          display: flex;
          justify-content: space-between;
          padding: 14px 4px;
          border-bottom: 1px solid #ebedf0;
          color: inherit;
          text-decoration: none;
        }
        small {
          color: #969799;
        }
        pre {
          white-space: pre-wrap;
          background: #f7f8fa;
          padding: 8px;
        }
      </style>
      <h1>${title}</h1>
      ${content}
    </html>`
