import type { SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import type { ProjectId } from '../../products/types'
import type { Database } from '../database'
import { Refusal } from './refusal'
import { refuseOversized } from './defaultLimits'
import { answerOnce, findFirstReply } from './repeats'
import { setSeenState, refuseOrReportOutdated, rethrowAsOutdated } from './outdated'
import { writeFor } from './storedText'
import { logFailure } from '../log'

/** Who is calling, and where. */
export interface Call {
  /** As pages write it. */
  path: string
  /** The product in the path; none for the services that all products share. */
  projectId?: ProjectId
  /** The signed-in person; none for strangers. */
  userId?: string
  /** The caller has a session as the demo account or another sample person, whom any visitor can sign in as. */
  isSamplePerson?: boolean
  /** The state of the database that the reply shows at least. */
  asOf?: string
  sessionToken?: string
  address: string
  /** Asked from this very machine, where stand-ins for outside services may answer. */
  isLocal: boolean
  /**
   * There while a command runs: what its guard finds must not change under it. For each of the records it has a statement
   * that writes them as they are.
   */
  held?: SQL[]
}

export type Fields = v.ObjectEntries
type Sent<F extends Fields> = v.InferInput<v.ObjectSchema<F, undefined>>
type Received<F extends Fields> = v.InferOutput<v.ObjectSchema<F, undefined>>

/** Says who may call: takes what it needs from the body, and refuses or hands on what it has found. */
export interface Guard<F extends Fields, Context> {
  fields: F
  /** Who that is, for the list of all endpoints. It may depend on the product. */
  who: string | ((projectId: ProjectId) => string)
  /** Whether people who haven't signed in may come this far. */
  allowsAnonymous?: true
  /** The reply tells some people more than others: a repeated call gets what its caller may know by now. */
  neverReplaysReply?: true
  /** The records of a team that the body may name; the test of rights calls with one of each. */
  records?(projectId?: ProjectId): readonly NamedRecord[]
  admit(db: Database, call: Call, body: Received<F>): Promise<Context>
}

export interface NamedRecord {
  table: PgTable
  /** Holds the id by which the body names it. */
  column: PgColumn
  /** What else such a record holds. */
  only?: Readonly<Record<string, unknown>>
  body(id: string): object
}

/** A result with a message for the person, or with values beside `obj`. */
export class Answer<Obj, Beside extends object = object> {
  constructor(
    readonly obj: Obj,
    readonly msg = '',
    readonly beside = {} as Beside,
  ) {}
}

/** Asks the caller back before anything is saved. */
export class Question<Obj> extends Answer<Obj> {}

export const saved = <Obj = null>(obj: Obj = null as Obj, msg = '保存成功') => new Answer(obj, msg)
export const deleted = () => new Answer(null, '删除成功')

/** What every reply looks like. Pages read `obj`, and show `msg` after saving. */
export type Envelope<Result> = {
  state: 'success'
  msg: string
  asOf?: string
  wrote?: string
} & (Result extends Answer<infer Obj, infer Beside> ? { obj: Obj } & Beside : { obj: Result })

export interface Endpoint<Body = unknown, Result = unknown> {
  method: 'POST' | 'GET'
  guard: Guard<Fields, unknown>
  /** What it takes beside its guard's fields. */
  fields: Fields
  run(db: Database, call: Call, body: Record<string, unknown>): Promise<object>
  /** Only for the types of callers; never there. */
  readonly types?: { body: Body; result: Result }
}

type Work<Context, Body, Result> = (context: Context & { call: Call }, body: Body) => Promise<Result>

/** Reads, and writes nothing. */
export function query<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database }, Received<G & F>, R>,
): Endpoint<Sent<G & F>, R> {
  return posted(guard, fields, async (db, call, asked, readBody) => {
    const context = await guard.admit(db, call, asked)
    const reply = envelope(await work({ ...context, db, call }, readBody()))
    return reply instanceof Response ? reply : { asOf: call.asOf, ...reply }
  })
}

/** The body as it came, for fields whose names only the team's own records tell. */
type Unread = Readonly<Record<string, unknown>>

/** What follows a write but belongs to no transaction: it begins when all is saved, and nobody waits for it. */
type Afterwards = (step: () => Promise<unknown>) => void

/**
 * Writes: all of it or, when anything goes wrong, nothing. What others have changed since the caller looked at it is
 * left alone. A form that is sent again because its reply was lost gets the first reply; who has changed it since is asked
 * whether to do it once more.
 */
export function command<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database; afterwards: Afterwards; sent: Unread }, Received<G & F>, R>,
  { writesOver = false } = {},
): Endpoint<Sent<G & F>, R> {
  // Where `formId` is one of the team's own forms, the number by which a sent form is known has another name.
  const isOwnForm = 'formId' in { ...guard.fields, ...fields }
  return posted(guard, fields, async (pool, call, asked, readBody, { asOf, ...sent }) => {
    const steps: Parameters<Afterwards>[0][] = []
    const afterwards: Afterwards = (step) => steps.push(step)
    // The reply to a sign-in holds the session's token, which nothing may keep.
    const keepsNoReply = guard.allowsAnonymous || guard.neverReplaysReply
    const form = { number: sent.wxFormId ?? (isOwnForm ? undefined : sent.formId), sent, writesOver }
    const write = async (db: Database) => {
      // It may have begun before, and come to nothing.
      steps.length = 0
      const wrote = await setSeenState(db, asOf)
      const held: SQL[] = []
      let context: C
      try {
        context = await guard.admit(db, { ...call, held }, asked)
      } catch (error) {
        const firstReply = error instanceof Refusal && !keepsNoReply && (await findFirstReply(db, call, form))
        if (firstReply) return firstReply
        throw error
      }
      const body = readBody()
      const answer = async () => {
        const working = work({ ...context, db, afterwards, call, sent }, body)
        const result = await working.catch((error) => refuseOrReportOutdated(db, held, error))
        return { asOf: call.asOf, ...envelope(result), wrote: result instanceof Question ? undefined : wrote }
      }
      return keepsNoReply ? answer() : answerOnce(db, call, form, answer)
    }
    const reply = await writeFor(call, pool, write).catch((error) => rethrowAsOutdated(error))
    for (const step of steps) step().catch((error) => logFailure('after a saved call', error))
    return reply
  })
}

/** A command that sets what was there before: who has changed its form since a lost reply simply writes over the first try. */
export const overwrite: typeof command = (guard, fields, work) => command(guard, fields, work, { writesOver: true })

export type InDatabase = <T>(step: (db: Database) => Promise<T>) => Promise<T>

/** What the same person gets from an endpoint that only reads, which may take its time outside a transaction. */
type AnswerOf = (endpoint: Endpoint, call: Call, body: Record<string, unknown>) => Promise<object>

/**
 * Asks a service outside, which must not happen in a transaction. The database is reached through
 * `inDatabase` alone, each step of which is a transaction of its own.
 */
export function outsideTransaction<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { inDatabase: InDatabase; answerOf: AnswerOf }, Received<G & F>, R>,
): Endpoint<Sent<G & F>, R> {
  return posted(guard, fields, async (pool, call, asked, readBody) => {
    const context = await guard.admit(pool, call, asked)
    const inDatabase: InDatabase = (step) => writeFor(call, pool, step)
    const answerOf: AnswerOf = (endpoint, call, body) => endpoint.run(pool, call, body)
    return envelope(await work({ ...context, inDatabase, answerOf, call }, readBody()))
  })
}

/** Opened by its address: a picture, a printed note, a file. Its fields come from the address. */
export function view<G extends Fields, C, F extends Fields>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database }, Received<G & F>, Response>,
): Endpoint<Sent<G & F>, Response> {
  return { ...query(guard, fields, work), method: 'GET' }
}

type Answering<G extends Fields, F extends Fields> = (
  db: Database,
  call: Call,
  asked: Received<G>,
  /** The whole body is looked at only once it is known that its sender may call. */
  readBody: () => Received<G & F>,
  sent: Unread,
) => Promise<object>

function posted<G extends Fields, F extends Fields, R>(
  guard: Guard<G, unknown>,
  fields: F,
  answer: Answering<G, F>,
): Endpoint<Sent<G & F>, R> {
  const [readAsked, readRest] = [reader(guard.fields, fields), reader(fields)]
  return {
    method: 'POST',
    guard,
    fields,
    async run(db, call, sent) {
      if (!call.userId && !guard.allowsAnonymous) throw new Refusal('sessionTimeout')
      const asked = readAsked(sent)
      return answer(db, call, asked, () => ({ ...asked, ...readRest(sent) }) as Received<G & F>, sent)
    },
  }
}

/** Whoever has made a mistake in `fields` is told of those `beside` them too. */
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

/** Fields word their own messages; what the library words is for developers. */
const messageOf = (issue: v.BaseIssue<unknown>) =>
  /^[\x20-\x7e]*$/.test(issue.message) ? `请求内容不正确（${v.getDotPath(issue) ?? ''}）` : issue.message

function envelope(result: unknown) {
  if (result instanceof Response) return result
  const { obj, msg, beside } = result instanceof Answer ? result : new Answer(result ?? null)
  return { ...beside, state: 'success', msg, obj }
}
