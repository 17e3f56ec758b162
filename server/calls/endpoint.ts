/**
 * An endpoint consists of a guard, which decides who may call, of the fields that it accepts, and of its work. The five
 * functions `query`, `command`, `overwrite`, `outsideTransaction` and `view` create one; server/README.md says which to
 * take. Each call passes the same steps: read the guard's fields, admit the caller, read the other fields, do the work.
 * A `command` does all this in one transaction, so that a refused or failed call saves nothing. It also recognizes a
 * form that is sent again, and refuses to overwrite what others have changed since the caller loaded it.
 */
import type { SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import type { ProductId } from '../../products/types'
import type { Database } from '../database'
import type { Call } from './call'
import { nameCaller, runInQueue, type InDatabase } from './queues'
import { Refusal, type EarlierSubmission } from './refusal'
import { refuseOversized } from './defaultLimits'
import { runOnce, findFirstReply } from './repeats'
import { setSeenState, refuseOrReportOutdated, rethrowAsOutdated } from './outdated'
import { writerWithinAllowance } from './storageQuota'

export type Fields = v.ObjectEntries
type Sent<F extends Fields> = v.InferInput<v.ObjectSchema<F, undefined>>
type Received<F extends Fields> = v.InferOutput<v.ObjectSchema<F, undefined>>

/** Decides who may call: `admit` refuses the caller, or returns what it has found, such as the team and the record. */
export interface Guard<F extends Fields, Context> {
  fields: F
  /** The admitted callers in words, for endpoints.txt. They may differ by product. */
  who: string | ((projectId: ProductId) => string)
  /** People who haven't signed in may call, too. */
  allowsAnonymous?: true
  /** The session isn't looked up: people who sign in would have to wait for the database if an old one has ended. */
  ignoresSession?: true
  /**
   * Does the work again when a call is sent again, instead of returning the stored first reply: the caller may no
   * longer be allowed to see the record.
   */
  neverReplaysReply?: true
  /** The kinds of records whose id the body may hold: rights.test.ts tries the endpoint with one of each kind. */
  records?(projectId?: ProductId): readonly AcceptedRecordKind[]
  admit(db: Database, call: Call, body: Received<F>): Promise<Context>
}

/**
 * A kind of record whose id an endpoint accepts in its body. Only tests use this: the guard's `admit` looks up the
 * record itself.
 */
export interface AcceptedRecordKind {
  table: PgTable
  /** The column in which the id from the body is looked up. */
  column: PgColumn
  /** Column values that the record must have, if the table also holds other kinds of records. */
  only?: Readonly<Record<string, unknown>>
  body(id: string): object
}

/** An endpoint's result, if the reply also has a message for the person or further fields beside `obj`. */
export class Answer<Obj, Beside extends object = object> {
  constructor(
    readonly obj: Obj,
    readonly msg = '',
    readonly beside = {} as Beside,
  ) {}
}

/** A question to the person, returned instead of a result. The endpoint must not have saved anything yet. */
export class Question<Obj> extends Answer<Obj> {}

export const saved = <Obj = null>(obj: Obj = null as Obj, msg = '保存成功') => new Answer(obj, msg)
export const deleted = () => new Answer(null, '删除成功')

/** Structure of every reply. Pages read `obj`, and show `msg` after saving. */
export type Envelope<Result> = {
  state: 'success'
  msg: string
  asOf?: string
  wrote?: string
} & (Result extends Answer<infer Obj, infer Beside> ? { obj: Obj } & Beside : { obj: Result })

export interface Endpoint<Body = unknown, Result = unknown> {
  method: 'POST' | 'GET'
  guard: Guard<Fields, unknown>
  /** Fields of the body, without those of the guard. */
  fields: Fields
  /** Waits for other services, or works for long: it only queues to use the database; see queues.ts. */
  isOutsideTransaction?: true
  run(db: Database, call: Call, body: Record<string, unknown>): Promise<object>
  /** Never set: tells TypeScript the types of body and result. */
  readonly types?: { body: Body; result: Result }
}

type Work<Context, Body, Result> = (context: Context & { call: Call }, body: Body) => Promise<Result>

/** An endpoint that only reads. */
export function query<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database }, Received<G & F>, R>,
): Endpoint<Sent<G & F>, R> {
  return createEndpoint(guard, fields, async (db, call, guardFields, readBody) => {
    const context = await guard.admit(db, call, guardFields)
    const reply = envelope(await work({ ...context, db, call }, readBody()))
    return reply instanceof Response ? reply : { asOf: call.asOf, ...reply }
  })
}

/** The body as sent, for fields that a team has defined itself. */
type Unread = Readonly<Record<string, unknown>>

/**
 * An endpoint that writes, in one transaction, and refuses to overwrite changes of others that the caller hasn't seen.
 * For forms that are sent again, see server/README.md, "Forms that arrive twice".
 */
export function command<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database; sent: Unread }, Received<G & F>, R>,
  meaning: EarlierSubmission['meaning'] = 'creation',
): Endpoint<Sent<G & F>, R> {
  // `formId` usually holds the id by which a repeated call is recognized. If an endpoint declares a field `formId`
  // itself, that is the id of a form that a team has designed, and `wxFormId` serves to recognize repeated calls.
  const isOwnForm = 'formId' in { ...guard.fields, ...fields }
  return createEndpoint(guard, fields, async (pool, call, guardFields, readBody, { asOf, ...sent }) => {
    // The reply to a sign-in contains the session's token, which must not be stored.
    const keepsNoReply = guard.allowsAnonymous || guard.neverReplaysReply
    const form = { id: sent.wxFormId ?? (isOwnForm ? undefined : sent.formId), sent, meaning }
    const write = async (db: Database) => {
      const wrote = await setSeenState(db, asOf)
      const emptyUpdates: SQL[] = []
      let context: C
      try {
        context = await guard.admit(db, { ...call, emptyUpdates }, guardFields)
      } catch (error) {
        const firstReply = error instanceof Refusal && !keepsNoReply && (await findFirstReply(db, call, form))
        if (firstReply) return firstReply
        throw error
      }
      const body = readBody()
      const runWork = async () => {
        const working = work({ ...context, db, call, sent }, body)
        const result = await working.catch((error) => refuseOrReportOutdated(db, emptyUpdates, error))
        return { asOf: call.asOf, ...envelope(result), wrote: result instanceof Question ? undefined : wrote }
      }
      return keepsNoReply ? runWork() : runOnce(db, call, form, runWork)
    }
    return writerWithinAllowance(call, pool)(write).catch((error) => rethrowAsOutdated(error))
  })
}

/** A command that only sets values: running it twice does no harm; see server/README.md, "Forms that arrive twice". */
export const overwrite: typeof command = (guard, fields, work) => command(guard, fields, work, 'change')

/** Calls another endpoint as the same person and returns its reply. That endpoint must only read. */
type AnswerOf = (endpoint: Endpoint, call: Call, body: Record<string, unknown>) => Promise<object>

/**
 * An endpoint that waits for an external service, or works for long: in a transaction, its locks would make others
 * wait. Each call of `inDatabase` is a short transaction of its own.
 */
export function outsideTransaction<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { inDatabase: InDatabase; answerOf: AnswerOf }, Received<G & F>, R>,
): Endpoint<Sent<G & F>, R> {
  const endpoint: Endpoint<Sent<G & F>, R> = createEndpoint(
    guard,
    fields,
    async (pool, call, guardFields, readBody) => {
      const inQueue = <T>(step: () => Promise<T>, queue = nameCaller(call.sessionToken, call.address)) =>
        runInQueue(queue, step)
      const admit = () => guard.admit(pool, call, guardFields)
      // Guards that admit strangers don't use the database. Signing in would otherwise wait in the queue twice.
      const context = await (guard.allowsAnonymous ? admit() : inQueue(admit))
      const write = writerWithinAllowance(call, pool)
      const inDatabase: InDatabase = (step, queue) => inQueue(() => write(step), queue)
      const answerOf: AnswerOf = (endpoint, call, body) => inQueue(() => endpoint.run(pool, call, body))
      return envelope(await work({ ...context, inDatabase, answerOf, call }, readBody()))
    },
  )
  return { ...endpoint, isOutsideTransaction: true }
}

/** An endpoint for GET requests that returns a picture, a printed note or a file. Its fields come from the URL. */
export function view<G extends Fields, C, F extends Fields>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database }, Received<G & F>, Response>,
): Endpoint<Sent<G & F>, Response> {
  return { ...query(guard, fields, work), method: 'GET' }
}

type Handler<G extends Fields, F extends Fields> = (
  db: Database,
  call: Call,
  guardFields: Received<G>,
  /** Checks the whole body. Call it only after the guard has admitted the caller. */
  readBody: () => Received<G & F>,
  sent: Unread,
) => Promise<object>

function createEndpoint<G extends Fields, F extends Fields, R>(
  guard: Guard<G, unknown>,
  fields: F,
  handle: Handler<G, F>,
): Endpoint<Sent<G & F>, R> {
  const [readGuardFields, readRest] = [reader(guard.fields, fields), reader(fields)]
  return {
    method: 'POST',
    guard,
    fields,
    async run(db, call, sent) {
      if (!call.userId && !guard.allowsAnonymous) throw new Refusal('sessionTimeout')
      const guardFields = readGuardFields(sent)
      return handle(db, call, guardFields, () => ({ ...guardFields, ...readRest(sent) }) as Received<G & F>, sent)
    },
  }
}

/**
 * Returns a function that checks and reads `fields` of a body. If one of them is wrong, it also checks `beside`, the
 * body's other fields, so that the refusal lists all mistakes at once.
 */
function reader<F extends Fields>(fields: F, beside: Fields = {}) {
  const readAll = Object.keys(beside).length ? reader({ ...fields, ...beside }) : undefined
  const schema = v.object(fields, '请求内容不正确')
  return (sent: unknown) => {
    refuseOversized(fields, sent)
    const checked = v.safeParse(schema, sent, { abortPipeEarly: true })
    if (checked.success) return checked.output
    readAll?.(sent)
    const [first] = checked.issues
    const mistakes: Record<string, string> = {}
    for (const issue of checked.issues) mistakes[fieldOf(issue)] ??= messageOf(issue)
    throw new Refusal('error', messageOf(first), {
      field: fieldOf(first) || undefined,
      at: v.getDotPath(first) ?? undefined,
      mistakes,
    })
  }
}

const fieldOf = (issue: v.BaseIssue<unknown>) => v.getDotPath(issue)?.split('.')[0] ?? ''

/** Messages of our fields are in Chinese. One in English is valibot's own: people wouldn't understand it. */
const messageOf = (issue: v.BaseIssue<unknown>) =>
  /^[\x20-\x7e]*$/.test(issue.message) ? `请求内容不正确（${v.getDotPath(issue) ?? ''}）` : issue.message

function envelope(result: unknown) {
  if (result instanceof Response) return result
  const { obj, msg, beside } = result instanceof Answer ? result : new Answer(result ?? null)
  return { ...beside, state: 'success', msg, obj }
}
