import type { MiddlewareHandler } from 'hono'
import { isFromThisMachine } from '../calls/address'
import { samplePeople } from '../demo/shared/people'
import { settings } from '../settings'

/**
 * True if this server may simulate external services ("stand-ins"), so that everything can be tried on one machine.
 * Stand-ins let anybody sign in as a sample person: they are off on servers with a public address or with WeChat, and
 * only answer requests from this machine.
 */
export const mayStandIn = () => {
  const { phone, web, inside } = settings.wechat
  return !settings.publicUrl && !phone.appId && !web.appId && !inside.appId
}

/** Sample people belong to the demo: while it is closed, nobody can sign in as one of them. */
export const maySignInAsSample = () => mayStandIn() && settings.demo.isOpen

export const requireStandIns: MiddlewareHandler = (context, next) =>
  mayStandIn() && isFromThisMachine(context) ? next() : Promise.resolve(context.notFound())

const samplePrefix = 'sample-person-'
export const codeOfSamplePerson = (subject: string) => samplePrefix + subject

export function samplePersonOf(code: string) {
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

/** A text message, notice or printed note that would have been sent. */
interface SentMessage {
  at: Date
  kind: string
  to: string
  text: string
  /** For printed notes: the address that shows the printed document. */
  address?: string
}
/** The latest 200 messages that would have been sent, the newest first. */
export const sentMessages: SentMessage[] = []

/** Adds a message to `sentMessages` instead of sending it. `address` shows the document of a printed note. */
export function simulateSending(kind: string, to: string, text: string, address?: string) {
  sentMessages.unshift({ at: new Date(), kind, to, text, address })
  sentMessages.length = Math.min(sentMessages.length, 200)
}
