import type { MiddlewareHandler } from 'hono'
import { isFromThisMachine } from '../calls/address'
import { samplePeople } from '../demo/shared/people'
import { settings } from '../settings'
import type { WeChatPerson } from './wechat'

/**
 * Stand-ins let one try everything on one machine: they sign anybody in as anybody. So they run only
 * while this server has neither a public address nor the real service, and answer only this machine.
 */
export const mayStandIn = () => !settings.publicUrl && !settings.wechat.web.appId && !settings.wechat.phone.appId

/** They are the demo's own people. */
export const maySignInAsSample = () => mayStandIn() && settings.demo.isOpen

export const standInsOnly: MiddlewareHandler = (context, next) =>
  mayStandIn() && isFromThisMachine(context) ? next() : Promise.resolve(context.notFound())

const samplePrefix = 'sample-person-'
export const codeOfSamplePerson = (subject: string) => samplePrefix + subject

export function samplePersonOf(code: string): WeChatPerson | undefined {
  const person = samplePeople.find(({ subject }) => code === codeOfSamplePerson(subject))
  return (
    person && {
      openId: person.subject,
      unionId: person.subject,
      userName: person.userName,
      avatarUrl: '',
      isNewcomerWelcome: true,
    }
  )
}

/** What would have gone out: text messages, notices, printed notes. Newest first. */
export interface SentThing {
  at: Date
  kind: string
  to: string
  text: string
  /** Where a printed document opens. */
  address?: string
}
export const sentThings: SentThing[] = []

export function standInFor(kind: string, to: string, text: string, address?: string) {
  sentThings.unshift({ at: new Date(), kind, to, text, address })
  sentThings.length = Math.min(sentThings.length, 200)
}
