import type { Endpoint, Envelope } from '@/server/calls/endpoint'
import type { EarlierSubmission } from '@/server/calls/refusal'
import type { Api } from '@/.types/api'
import type { Families, ProductIdIn } from '@/products/families'
import { isPhoneApp } from '../phone/platform'
import { handleFailure } from '../shell/failures'
import { HandledError } from '../shell/handledError'
import { isRefreshingQuietly, stack } from '../shell/stack'
import type { SeenState } from '../shell/stackedPage'
import { showWaitingFor } from '../shell/waiting'
import { trackReply, stateShownBy, withOwnTransactions } from './seen'

/** Type of the endpoint `Name` in a file of server/api, or `never` if the file has no such endpoint. */
type In<File, Name> = File extends keyof Api ? (Name extends keyof Api[File] ? Api[File][Name] : never) : never

/**
 * Folders of the families that a product belongs to (products/families.ts). If the product is only known at runtime,
 * the folders of all families.
 */
type FamilyFolders<Product> = {
  [Family in keyof Families]: string extends Product
    ? `[${Family}]`
    : Product extends ProductIdIn<Family>
      ? `[${Family}]`
      : never
}[keyof Families]

type FirstOf<One, Other> = [One] extends [never] ? Other : One

/**
 * Type of an endpoint. The most specific file wins: the product's own, then its family's, then the one in
 * `[projectId]`.
 */
type Found<Product extends string, Section extends string, Name> = FirstOf<
  string extends Product ? never : In<`${Product}/${Section}`, Name>,
  FirstOf<In<`${FamilyFolders<Product>}/${Section}`, Name>, In<`[projectId]/${Section}`, Name>>
>

type EndpointAt<Path extends string> = Path extends `/${infer Product}/${infer Section}/${infer Name}`
  ? Found<Product, Section, Name>
  : Path extends `/${infer File}/${infer Name}`
    ? File extends keyof Api
      ? Name extends keyof Api[File]
        ? Api[File][Name]
        : never
      : never
    : never

export type BodyOf<Path extends string> =
  EndpointAt<Path> extends Endpoint<infer Body, any>
    ? Body & { formId?: string; wxFormId?: string; asOf?: string }
    : never
export type ReplyOf<Path extends string> =
  EndpointAt<Path> extends Endpoint<any, infer Result> ? Envelope<Result> : never
/** Type of the data in an endpoint's reply: that of its field `obj`. */
export type ObjOf<Path extends string> = ReplyOf<Path> extends { obj: infer Obj } ? Obj : never

/** Options for sending a request, beside its path and body. */
export interface RequestOptions {
  /** Set for logs and other requests in the background: the person isn't told if they fail. */
  silent?: boolean
}

/**
 * Posts to the server. Body and reply have the types of the endpoint at `path`. If the request fails, tells the person
 * and throws a `HandledError`.
 */
export const request = <Path extends string>(
  path: Path,
  ...[body, options]: {} extends BodyOf<Path> ? [BodyOf<Path>?, RequestOptions?] : [BodyOf<Path>, RequestOptions?]
) => requestUntyped(path, body ?? {}, options) as Promise<ReplyOf<Path>>

/** Like `request`, for a path that is only known at runtime. */
export async function requestUntyped(path: string, body: object, { silent = false }: RequestOptions = {}) {
  const isQuiet = isRefreshingQuietly()
  const state = (body as SeenState).asOf ?? stateShownBy(stack)
  const sent = { ...body, asOf: state && withOwnTransactions(state) }
  const reply = await (silent ? post(path, sent) : showWaitingFor(post(path, sent))).catch((error: Error) =>
    error.message === 'HTTP 413' ? tooLong : undefined,
  )
  if (reply) trackReply(reply)
  const failure = failureOf(reply)
  if (!failure) return reply!
  if (isQuiet && failure.reason === 'network') failure.isTold = true
  const inform = () => failure.isTold || handleFailure(failure.reason, failure.message)
  // Opens the sign-in page at once: slow phones would otherwise first show "加载失败" for a moment.
  if (!silent && failure.reason === 'sessionTimeout') inform()
  else if (!silent) setTimeout(inform)
  throw failure
}

/** Message for HTTP 413 (request too large): a proxy in front of the server may accept less than the server itself. */
const tooLong: AnyReply = { state: 'error', msg: '内容太长，无法提交', obj: null }

function failureOf(reply: AnyReply | undefined) {
  // While the server restarts, a proxy may answer in its place, with a web page or JSON of its own.
  if (!reply?.state) return new HandledError('network')
  const { state, msg, field, mistakes, isGone, isOutdated, isNotForDemo, earlier } = reply
  const isFailure = ['sessionTimeout', 'noTeam', 'noMember', 'noPermit', 'error'].includes(state)
  if (!isFailure) return undefined
  const reason = isGone ? 'gone' : isOutdated ? 'outdated' : isNotForDemo ? 'notForDemo' : state
  return new HandledError(reason, msg, field, mistakes, earlier)
}

interface AnyReply {
  state: string
  msg: string
  obj: unknown
  field?: string
  mistakes?: Record<string, string>
  isGone?: true
  isOutdated?: true
  isNotForDemo?: true
  earlier?: EarlierSubmission
  asOf?: string
  wrote?: string
}

async function post(path: string, body: SeenState & { file?: File }): Promise<AnyReply> {
  if (isPhoneApp) return (await import('../phone/http')).post(path, body, body.file)
  const response = await fetch(path, {
    method: 'POST',
    ...(body.file instanceof File ? asForm(body.file) : asJson(body)),
    signal: endAfter(60_000),
  })
  if (response.status !== 200) throw new Error(`HTTP ${response.status}`)
  return response.json()
}

/** Replaces `AbortSignal.timeout`, which older phones lack. */
function endAfter(milliseconds: number) {
  const patience = new AbortController()
  setTimeout(() => patience.abort(), milliseconds)
  return patience.signal
}

const asJson = (body: object) => ({
  headers: { 'content-type': 'application/json', apptype: 'weixin' },
  body: JSON.stringify(body),
})

function asForm(file: File) {
  const body = new FormData()
  body.append('file', file)
  return { headers: { apptype: 'weixin' }, body }
}
