import * as v from 'valibot'
import type { ProjectId } from '../products/types'
import type { Database } from './database'
import { refuse, Refusal } from './refusal'
import { answerOnce } from './repeats'

/** Who is calling, and where. */
export interface Call {
  /** The product in the path; none for the services that all products share. */
  projectId?: ProjectId
  /** The signed-in person; none for strangers. */
  userId?: string
  sessionToken?: string
  address: string
  /** Asked from this very machine, where stand-ins for outside services may answer. */
  isLocal: boolean
}

export type Fields = v.ObjectEntries
type Sent<F extends Fields> = v.InferInput<v.ObjectSchema<F, undefined>>
type Received<F extends Fields> = v.InferOutput<v.ObjectSchema<F, undefined>>

/** Says who may call: takes what it needs from the body, and refuses or hands on what it has found. */
export interface Guard<F extends Fields, Context> {
  fields: F
  /** Whether people who haven't signed in may come this far. */
  letsStrangersIn?: true
  admit(db: Database, call: Call, body: Received<F>): Promise<Context>
}

/** A result with a message for the person, or with values beside `obj`. */
export class Answer<Obj, Beside extends object = object> {
  constructor(
    readonly obj: Obj,
    readonly msg = '',
    readonly beside = {} as Beside,
  ) {}
}

export const saved = <Obj = null>(obj: Obj = null as Obj, msg = '保存成功') => new Answer(obj, msg)
export const deleted = () => new Answer(null, '删除成功')

/** What every reply looks like. Pages read `obj`, and show `msg` after saving. */
export type Envelope<Result> = { state: 'success'; msg: string } & (Result extends Answer<infer Obj, infer Beside>
  ? { obj: Obj } & Beside
  : { obj: Result })

export interface Endpoint<Body = unknown, Result = unknown> {
  method: 'POST' | 'GET'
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
  const check = checkBody(guard, fields)
  return {
    method: 'POST',
    async run(db, call, sent) {
      const body = check(call, sent)
      const context = await guard.admit(db, call, body)
      return envelope(await work({ ...context, db, call }, body))
    },
  }
}

/**
 * Writes: all of it or, when anything goes wrong, nothing. A form that is sent again because its reply
 * was lost gets the first reply.
 */
export function command<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database }, Received<G & F>, R>,
): Endpoint<Sent<G & F>, R> {
  const check = checkBody(guard, fields)
  return {
    method: 'POST',
    run(pool, call, sent) {
      const body = check(call, sent)
      return pool.transaction(async (transaction) => {
        const db = transaction as unknown as Database
        const context = await guard.admit(db, call, body)
        return answerOnce(db, call, sent.formId, async () => envelope(await work({ ...context, db, call }, body)))
      })
    },
  }
}

export type InDatabase = <T>(step: (db: Database) => Promise<T>) => Promise<T>

/**
 * Asks a service outside, which must not happen in a transaction. The database is reached through
 * `inDatabase` alone, each step of which is a transaction of its own.
 */
export function errand<G extends Fields, C, F extends Fields, R>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { inDatabase: InDatabase }, Received<G & F>, R>,
): Endpoint<Sent<G & F>, R> {
  const check = checkBody(guard, fields)
  return {
    method: 'POST',
    async run(pool, call, sent) {
      const body = check(call, sent)
      const context = await guard.admit(pool, call, body)
      const inDatabase: InDatabase = (step) =>
        pool.transaction((transaction) => step(transaction as unknown as Database))
      return envelope(await work({ ...context, inDatabase, call }, body))
    },
  }
}

/** Opened by its address: a picture, a printed note, a file. Its fields come from the address. */
export function view<G extends Fields, C, F extends Fields>(
  guard: Guard<G, C>,
  fields: F,
  work: Work<C & { db: Database }, Received<G & F>, Response>,
): Endpoint<Sent<G & F>, Response> {
  return { ...query(guard, fields, work), method: 'GET' }
}

function checkBody<G extends Fields, F extends Fields>(guard: Guard<G, unknown>, fields: F) {
  const schema = v.object({ ...guard.fields, ...fields }, '请求内容不正确')
  return (call: Call, sent: unknown) => {
    if (!call.userId && !guard.letsStrangersIn) throw new Refusal('sessionTimeout')
    const checked = v.safeParse(schema, sent)
    if (!checked.success) refuse(messageOf(checked.issues[0]))
    return checked.output as Received<G & F>
  }
}

/** Fields word their own messages; what the library words is for developers. */
const messageOf = (issue: v.BaseIssue<unknown>) =>
  /^[\x20-\x7e]*$/.test(issue.message) ? `请求内容不正确（${v.getDotPath(issue) ?? ''}）` : issue.message

function envelope(result: unknown) {
  if (result instanceof Response) return result
  const { obj, msg, beside } = result instanceof Answer ? result : new Answer(result ?? null)
  return { ...beside, state: 'success', msg, obj }
}
