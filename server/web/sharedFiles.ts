/*
 * Lets a visitor who has a link ID open one stored file in the browser, after a password if the
 * link has one. Both page routes look the link up and end in `openedPage`, which logs the visit
 * and puts a signed address into the page. That address leads to the file route, where the
 * signature is the only proof that the visitor got past the password, as no session is kept. Each
 * route calls `findShared` anew, so a right that the sharer loses takes effect with the next
 * request.
 */
import { and, eq, sql } from 'drizzle-orm'
import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { html } from 'hono/html'
import { fileKind } from '../../rules/files'
import { findTeamAndMember } from '../calls/guards'
import { Refusal } from '../calls/refusal'
import { readerOfSignedAddress, signAddress } from '../calls/signedAddress'
import { countPasswordTry, forgetPasswordTries } from '../calls/passwordTries'
import type { UseDatabase } from '../calls/queues'
import type { Database } from '../database'
import { sendStoredFile } from './storedFiles'
import { mayUseRoot } from '../domain/filing/folders'
import { isCorrectPassword } from '../domain/filing/links'
import { cabinetItem, cabinetLink, cabinetLog } from '../tables/filing'
import { storedFile } from '../tables/files'

/** The page behind a share link of the file cabinet, for any browser and without an account. */
export function sharedFiles(useDatabase: UseDatabase) {
  const pages = new Hono()

  // The headers are set after the handler has run, so they replace a cache-control header that it
  // set itself. In Hono, this pattern covers /shared too. The referrer policy keeps the link ID in
  // the page's address from being sent to other sites.
  pages.use('/shared/*', async (context, next) => {
    await next()
    context.header('cache-control', 'private, no-store')
    context.header('referrer-policy', 'same-origin')
  })

  pages.get('/shared', (context) =>
    useDatabase(context, async (db) => {
      const shared = await findShared(db, context.req.query('linkId'))
      if (!shared) return context.html(gonePage, 404, pageHeaders)
      // A link with a password never opens by GET. Reloading the address therefore asks for the
      // password again.
      if (shared.passwordHash) return context.html(passwordPage(shared), 200, pageHeaders)
      return context.html(await openedPage(db, shared), 200, pageHeaders)
    }),
  )

  pages.post('/shared', onlyPassword, async (context) => {
    // A body that isn't a form counts as an empty password.
    const { password } = await context.req.parseBody().catch(() => ({ password: '' }))
    return useDatabase(context, async (db) => {
      const shared = await findShared(db, context.req.query('linkId'))
      if (!shared) return context.html(gonePage, 404, pageHeaders)
      // `trouble` is falsy both for a link without a password and for a correct one, so either
      // opens the page. `String` is needed because a form field can also arrive as an uploaded
      // file or be missing. Spaces around the typed password don't count.
      const trouble = shared.passwordHash && (await checkPassword(db, shared, String(password ?? '').trim()))
      if (trouble) return context.html(passwordPage(shared, trouble), 403, pageHeaders)
      return context.html(await openedPage(db, shared), 200, pageHeaders)
    })
  })

  pages.get('/shared/file', async (context) => {
    const linkId = context.req.query('linkId') ?? ''
    // If the signed address has expired, go back to the page. It creates a new one, after asking for the password if
    // there is one.
    if (readerOfSignedAddress(context.req.url) !== linkId)
      return context.redirect(`/shared?${new URLSearchParams({ linkId })}`)
    // The signature only shows that the page was opened earlier. The link may have ended since
    // then, so it is looked up again. Sending starts after this callback, which covers just the
    // lookup.
    const shared = await useDatabase(context, (db) => findShared(db, linkId))
    if (!shared) return context.html(gonePage, 404, pageHeaders)
    return sendStoredFile(context, shared.teamId, shared.fileId, shared.fileName)
  })

  return pages
}

/**
 * Runs before the handler reads the body, so a form of more than 10,000 bytes is refused with 413
 * without being parsed.
 */
const onlyPassword = bodyLimit({ maxSize: 10_000, onError: (context) => context.text('', 413) })

type Shared = NonNullable<Awaited<ReturnType<typeof findShared>>>

/**
 * Finds the link with its file. Undefined if the file is gone, or if the person who shared it may no longer open it.
 */
async function findShared(db: Database, linkId = '') {
  // The inner joins drop the row if either the cabinet item or the stored file is missing. The
  // link's file ID serves as the ID of both.
  const [link] = await db
    .select({
      linkId: cabinetLink.linkId,
      passwordHash: cabinetLink.passwordHash,
      teamId: cabinetLink.teamId,
      userId: cabinetLink.userId,
      fileId: cabinetLink.fileId,
      fileName: cabinetItem.itemName,
      rootId: cabinetItem.rootId,
      fileSize: storedFile.fileSize,
    })
    .from(cabinetLink)
    .innerJoin(cabinetItem, eq(cabinetItem.itemId, cabinetLink.fileId))
    .innerJoin(storedFile, eq(storedFile.fileId, cabinetLink.fileId))
    .where(eq(cabinetLink.linkId, linkId))
  if (!link) return
  const found = await findTeamAndMember(db, link.teamId, link.userId)
  // The link is only as good as the sharer's present rights: the team, the membership and, below,
  // the download right for the item's root must all still hold.
  if (!found?.mayReach || found.team.ifValue !== 'Y' || found.member?.ifValue !== 'Y') return
  const { team, member } = found
  if (!(await mayUseRoot(db, { team, member }, 'download', link.rootId))) return
  return { ...link, sharerName: member.userName }
}

/** Returns a message if the password is wrong or was tried too often. */
async function checkPassword(db: Database, { linkId, passwordHash }: Shared, typed: string) {
  try {
    const target = `share link ${linkId}`
    // Counts the try before comparing, so that tries sent at the same time can't all be compared
    // before one is counted. The count belongs to the link, not to the visitor: everybody who uses
    // the link shares it, and a correct password clears it.
    await countPasswordTry(db, target)
    if (!(await isCorrectPassword(typed, passwordHash))) return '密码不正确'
    await forgetPasswordTries(db, target)
  } catch (error) {
    // Only a refusal has a message meant for the visitor. Other errors are passed on, so that a
    // failing database doesn't look like a wrong password.
    if (error instanceof Refusal) return error.message
    throw error
  }
}

async function openedPage(db: Database, shared: Shared) {
  const { linkId, teamId, fileId } = shared
  const actType = '通过分享链接打开'
  // Looks at the file, not the link, so two links to one file share the entry. With visits at
  // 10:00:00, 10:00:30 and 10:01:10, the first and the third are logged.
  const isFresh = and(
    eq(cabinetLog.fileId, fileId),
    eq(cabinetLog.actType, actType),
    sql`${cabinetLog.actDate} > localtimestamp - interval '1 minute'`,
  )
  // At most one entry a minute: otherwise, reloading the page again and again would fill the log.
  if (!(await db.$count(cabinetLog, isFresh))) await db.insert(cabinetLog).values({ teamId, fileId, actType })
  const isPlayed = ['video', 'sound'].includes(fileKind(fileId))
  return filePage(shared, signAddress(`/shared/file?linkId=${linkId}`, linkId, isPlayed ? playingMinutes : undefined))
}

/**
 * How long the address of a film or recording is valid. Browsers fetch the file in parts during playback, which stops
 * if the address expires.
 */
const playingMinutes = 12 * 60

/**
 * Nothing may load unless listed here, so scripts don't run at all. A new kind of content in the
 * pages, such as a font or an embedded document, needs its own entry.
 */
const pageHeaders = {
  'content-security-policy':
    "default-src 'none'; style-src 'unsafe-inline'; img-src 'self'; media-src 'self'; form-action 'self'; frame-ancestors 'none'",
}

function filePage({ fileName, fileSize, fileId, sharerName }: Shared, address: string) {
  const kind = fileKind(fileId)
  // Kinds without an entry give undefined, for which `html` inserts nothing, so only the button
  // remains. `html` escapes plain strings such as the file's name but inserts nested `html`
  // results unchanged, so markup has to be built with it.
  const shown: Partial<Record<typeof kind, unknown>> = {
    picture: html`<a href="${address}"><img src="${address}" alt="${fileName}" /></a>`,
    video: html`<video src="${address}" controls playsinline></video>`,
    sound: html`<audio src="${address}" controls></audio>`,
  }
  return frame(
    fileName,
    html`${shown[kind]}
      <h1>${fileName}</h1>
      <p>${sharerName}分享 · ${sizeText(fileSize)}</p>
      <a class="button" href="${address}">${kind === 'other' ? '下载' : '打开文件'}</a>`,
  )
}

/**
 * The form has no action, so it is posted to the page's own address, which keeps the linkId in the
 * query.
 */
const passwordPage = ({ sharerName }: Shared, trouble = '') =>
  frame(
    '请输入密码',
    html`<h1>${sharerName}分享了文件给你</h1>
      <form method="post">
        <label for="password">请输入密码</label>
        <input
          id="password"
          name="password"
          autocomplete="off"
          autocapitalize="off"
          maxlength="50"
          required
          autofocus
        />
        <p class="trouble" role="alert">${trouble}</p>
        <button class="button">打开文件</button>
      </form>`,
  )

/**
 * Counts in steps of 1000 and rounds kilobytes up, so that a file of 1 byte shows 1 KB instead of
 * 0. 2,340,000 bytes become 2.3 MB.
 */
const sizeText = (bytes: number) =>
  bytes < 1_000_000 ? `${Math.ceil(bytes / 1000)} KB` : `${(bytes / 1_000_000).toFixed(1)} MB`

const frame = (title: string, content: unknown) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <meta name="robots" content="noindex" />
      <title>${title}</title>
      <style>
        body {
          font:
            16px/1.6 system-ui,
            sans-serif;
          max-width: 480px;
          margin: 0 auto;
          padding: 32px 20px;
          color: #323233;
          text-align: center;
          overflow-wrap: anywhere;
        }
        h1 {
          font-size: 20px;
        }
        p {
          color: #646566;
        }
        img,
        video {
          max-width: 100%;
          max-height: 60vh;
          border-radius: 8px;
        }
        label {
          display: block;
          margin-bottom: 8px;
        }
        input {
          box-sizing: border-box;
          width: 100%;
          height: 48px;
          border: 1px solid #c8c9cc;
          border-radius: 8px;
          font-size: 20px;
          text-align: center;
        }
        .trouble {
          min-height: 1.6em;
          margin: 8px 0;
          color: #c62b29;
        }
        .button {
          display: block;
          width: 100%;
          border: 0;
          border-radius: 24px;
          font: inherit;
          line-height: 48px;
          color: #fff;
          background: #6b6b2a;
          text-decoration: none;
        }
      </style>
      ${content}
    </html>`

/**
 * Built once on loading, so it has to stand below `frame`. It is the same for an unknown link, a
 * deleted file and a sharer without rights, and doesn't tell the visitor which of them applies.
 */
const gonePage = frame(
  '链接已失效',
  html`<h1>链接已失效</h1>
    <p>文件可能已被删除，或不再分享。请向分享的人重新要一个链接。</p>`,
)
