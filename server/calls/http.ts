import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { Hono, type Context } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { getCookie } from 'hono/cookie'
import { cors } from 'hono/cors'
import { html } from 'hono/html'
import type { IncomingMessage } from 'node:http'
import { finished } from 'node:stream'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { ServerData } from '../data'
import type { Database } from '../database'
import { ipAddressOf, isFromThisMachine } from './address'
import type { Call } from './call'
import type { Endpoint } from './endpoint'
import { findEndpoint, type FoundEndpoint } from './endpoints'
import { nameCaller, rememberOwner, reserveMemory, runInQueue, type UseDatabase } from './queues'
import { customerServiceRoutes } from '../external/customerService'
import { standInPages } from '../external/pages'
import { storedFileRoutes } from '../web/storedFiles'
import { phoneAppUpdatesAndLinks } from '../web/phoneApp'
import { pictures } from '../web/pictures'
import { refuse, Refusal } from './refusal'
import { readBody } from './requestBody'
import { setSessionCookie, sessionCookieName } from './sessionCookie'
import { findSession } from './sessions'
import { readerOfSignedAddress } from './signedAddress'
import { isReadingCall } from './storageQuota'
import { sharedFiles } from '../web/sharedFiles'
import { setSigningSecret } from '../secret'
import { settings } from '../settings'
import { videos } from '../web/videos'
import { logFailure } from '../log'

/** Origins of the pages inside the phone app. */
const phoneOrigins = ['https://localhost', 'capacitor://localhost']

export type Server = Hono<{ Bindings: Partial<HttpBindings> }>

/** Creates the Hono application that answers all requests. It doesn't listen on a port itself. */
export function createServer({ db, secret }: ServerData) {
  setSigningSecret(secret)
  const server: Server = new Hono()

  // A NUL character in an address would make the database or the file system fail with HTTP 500.
  server.use(async (context, next) => {
    if (context.req.url.includes('%00')) return context.notFound()
    await next()
  })
  server.use(async (context, next) => {
    const isRead = ['GET', 'HEAD'].includes(context.req.method)
    if (!isRead && !isFromOwnPage(context)) return context.text('', 403)
    await next()
  })
  server.get('/*', async (context, next) => {
    await next()
    if (/html|pdf/.test(context.res.headers.get('content-type') ?? '')) limitFrames(context)
  })
  const allowPhones = cors({ origin: phoneOrigins })
  server.use((context, next) =>
    // Most requests come from the app in a browser, and need no CORS headers.
    context.req.method === 'POST' && !phoneOrigins.includes(context.req.header('origin') ?? '')
      ? next()
      : allowPhones(context, next),
  )
  server.post('/*', async (context, next) => {
    await next()
    // The phone app asks for `text/json`; see `post` in app/phone/http.ts.
    if (context.req.header('accept') !== 'text/json') return
    const { headers } = context.res
    if (headers.get('content-type')?.startsWith('application/json')) headers.set('content-type', 'text/json')
  })
  server.post('/*', async (context, next) => {
    // Uploads have limits of their own; see web/uploads.ts.
    if (context.req.path === '/files') return next()
    const length = context.req.header('content-length')
    if (Number(length) > longestBody) return refuseLength(context)
    const expected = context.req.header('transfer-encoding') ? longestBody : Number(length ?? 0)
    const giveBack = reserveMemory(callerOf(context), expected)
    if (!giveBack) return context.json(failure('正在提交的内容太多，请稍后再试'))
    try {
      // Node reads no more than the declared Content-Length; only bodies without one must be measured as they arrive.
      return await (length ? next() : watchLength(context, next))
    } finally {
      giveBack()
    }
  })
  server.on(['GET', 'POST'], '/*', async (context, next) => {
    const found = findEndpoint(context.req.path)
    if (!found || found.endpoint.method !== context.req.method) return next()
    const isGet = context.req.method === 'GET'
    const caller = callerOf(context)
    const body = isGet ? context.req.query() : await readBody(context.req.raw, caller)
    if (!body) return context.json(failure('请求内容不正确'))
    const answer = () => answerCall(context, db, found, body)
    // People without a session must get to the sign-in page at once, even if a stranger behind their address calls a lot.
    const mustSignIn = !isGet && !getCookie(context, sessionCookieName) && !found.endpoint.guard.allowsAnonymous
    if (found.endpoint.isOutsideTransaction || mustSignIn) return answer()
    // Printing many photos takes long, even after the person has left the preview. Other calls mustn't wait for it.
    return runInQueue(isGet ? `${caller} printing` : caller, answer)
  })
  // Pictures have a queue of their own: a page full of them would otherwise keep its person's next calls waiting.
  const useDatabase: UseDatabase = (context, step) => runInQueue(`${callerOf(context)} files`, () => step(db))

  server.use(compress())
  server.route('/', standInPages)
  server.route('/', storedFileRoutes(useDatabase))
  server.route('/', videos)
  server.route('/', pictures)
  server.route('/', phoneAppUpdatesAndLinks)
  server.route('/', sharedFiles(useDatabase))
  server.route('/', customerServiceRoutes(useDatabase))

  server.onError((error, context) => {
    // Files are opened by their address: the browser shows this reply to the person.
    if (error instanceof Refusal) return context.html(plainPage(error.message), 503)
    logFailure(`${context.req.method} ${context.req.path} failed`, error)
    return context.text('', 500)
  })
  return server
}

const callerOf = (context: Context) => nameCaller(getCookie(context, sessionCookieName), ipAddressOf(context))

/** Looks up the caller, runs the endpoint, and turns its result into a response. */
async function answerCall(context: Context, db: Database, found: FoundEndpoint, body: Record<string, unknown>) {
  const { endpoint } = found
  const isGet = endpoint.method === 'GET'
  // Skip calls that a reload has aborted: the page would otherwise have to wait for them.
  if ((isGet || isReadingCall(found)) && context.req.raw.signal.aborted) return context.body(null)
  const sessionToken = getCookie(context, sessionCookieName)
  const reader = isGet && readerOfSignedAddress(context.req.url)
  const needsSession = sessionToken && !reader && !endpoint.guard.ignoresSession
  const lookUp = async () => (needsSession ? findSession(db, sessionToken) : undefined)
  // All other calls are already in a queue.
  const needsQueue = endpoint.isOutsideTransaction && needsSession
  const session = await (needsQueue ? runInQueue(callerOf(context), lookUp) : lookUp())
  if (session) rememberOwner(sessionToken!, { ...session, address: '' })
  const call: Call = {
    path: found.path,
    projectId: found.projectId,
    userId: reader || session?.userId,
    isSamplePerson: session?.isSamplePerson,
    asOf: session?.asOf,
    sessionToken,
    address: ipAddressOf(context),
    userAgent: context.req.header('user-agent'),
    isLocal: isFromThisMachine(context),
  }
  if (reportsUnknownFields && !isGet) reportUnknownFields(context, endpoint, body)
  try {
    const reply = await endpoint.run(db, call, body)
    const caller = reader ? `${reader} at ${call.address}` : callerOf(context)
    if (reply instanceof Response) {
      const bytes = new Uint8Array(await reply.arrayBuffer())
      // Lists must still open while a printed document with many photos loads on a slow connection.
      return send(context, `${caller} printing`, bytes, Object.fromEntries(reply.headers))
    }
    if ('sessionId' in reply) setSessionCookie(context, String(reply.sessionId))
    // Otherwise the cookie would expire 400 days after the sign-in, however often the app is used.
    else if (session?.isRenewed) setSessionCookie(context, sessionToken!)
    return await sendPacked(context, caller, reply)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    // The browser shows this reply to the person, so it must be a page.
    if (isGet && context.req.header('accept')?.includes('text/html')) {
      return context.html(plainPage(error.message || '链接已失效，请返回后重新打开'))
    }
    return context.json({ asOf: call.asOf, ...error.about, state: error.state, msg: error.message, obj: null })
  }
}

/**
 * Set by the browser tests in e2e/, to find fields that a page sends but its endpoint doesn't declare. Otherwise,
 * unknown fields are ignored, because older versions of the app send some.
 */
const reportsUnknownFields = !!process.env.REPORT_UNKNOWN_FIELDS

function reportUnknownFields(context: Context, { guard, fields }: Endpoint, body: object) {
  const known = { ...guard.fields, ...fields }
  const names = Object.keys(body).filter((name) => !Object.hasOwn(known, name))
  if (names.length) context.header('x-unknown-fields', encodeURI(names.join()))
}

const longestBody = 1_000_000
const refuseLength = (context: Context) => context.json(failure('内容太长，无法提交'))
const watchLength = bodyLimit({ maxSize: longestBody, onError: refuseLength })

const encoder = new TextEncoder()
const pack = promisify<Uint8Array, Buffer<ArrayBuffer>>(gzip)

/**
 * Compresses long replies for slow connections. Hono's middleware is slower: it would first turn the text into a
 * stream.
 */
async function sendPacked(context: Context, caller: string, reply: object) {
  const bytes = encoder.encode(JSON.stringify(reply))
  const headers = { 'content-type': 'application/json', vary: 'Accept-Encoding' }
  if (bytes.length < 1024 || !context.req.header('accept-encoding')?.includes('gzip')) {
    return send(context, caller, bytes, headers)
  }
  return send(context, caller, await pack(bytes), { ...headers, 'content-encoding': 'gzip' })
}

/** Sends a reply, which stays in memory until the caller has read it. Refuses if too many earlier ones are unread. */
function send(context: Context, caller: string, bytes: Uint8Array<ArrayBuffer>, headers: Record<string, string>) {
  const giveBack = reserveMemory(`${caller} replies`, bytes.length)
  if (!giveBack) return refuse('正在下载的内容太多，请稍后再试')
  // Tests call the server without a connection.
  if (context.env?.outgoing) finished(context.env.outgoing, giveBack)
  else giveBack()
  return context.body(bytes, 200, headers)
}

const plainPage = (message: string) =>
  html`<!doctype html><meta name="viewport" content="width=device-width" />
    <p style="text-align: center">${message}</p>`

const failure = (msg: string) => ({ state: 'error', msg, obj: null })

/**
 * False if another website has made the browser send the request (CSRF). `sec-fetch-site` says so most reliably, but
 * old browsers don't send it, and behind a proxy `host` can be wrong.
 */
function isFromOwnPage({ req }: Context) {
  const origin = req.header('origin')
  if (!origin || req.header('sec-fetch-site') === 'same-origin') return true
  const isNamed = [...phoneOrigins, settings.publicUrl].includes(origin)
  return isNamed || origin.replace(/^https?:\/\//, '') === req.header('host')
}

/** Prevents clickjacking: other websites can't show our pages in a frame. */
function limitFrames(context: Context) {
  const policy = context.res.headers.get('content-security-policy')
  if (policy?.includes('frame-ancestors')) return
  const ancestors = `frame-ancestors 'self' ${phoneOrigins.join(' ')}`
  context.header('content-security-policy', policy ? `${policy}; ${ancestors}` : ancestors)
}

/** Returns the function that answers the requests of Node's HTTP server. */
export const serverListener = (data: ServerData) => getRequestListener(createServer(data).fetch)

/** For `npm run dev`: true for requests to this server, false for those that Vite answers. */
export const isForServer = (request: IncomingMessage) =>
  request.method === 'POST' ||
  /^\/(outside|files|lanhe|appUpgrade|shared|\.well-known)\b/.test(request.url!) ||
  findEndpoint(new URL(request.url!, 'http://localhost').pathname)?.endpoint.method === 'GET'
