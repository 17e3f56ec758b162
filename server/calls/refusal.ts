export type RefusalState = 'error' | 'sessionTimeout' | 'noTeam' | 'noMember' | 'noPermit'

/** What an earlier try of a form has done, whose reply was lost before the person changed the form. */
export interface Earlier {
  /** Whether sending the form anew writes over the same record, or does the same once more. */
  meaning: 'change' | 'creation'
  reply: object
}

/** Thrown to answer with one of the states that pages take for a failure. */
export class Refusal extends Error {
  constructor(
    readonly state: RefusalState,
    message = '',
    /**
     * What a page needs to know beside the message; `at` tells other programs the very place in the body, `mistakes`
     * all that is wrong with it, by field.
     */
    readonly about: {
      field?: string
      at?: string
      mistakes?: Record<string, string>
      isGone?: true
      isOutdated?: true
      /** The demo account was refused: the person can go on after signing in as themselves. */
      isNotForDemo?: true
      /** The earlier call by which the caller themselves has changed what they now see. */
      wrote?: string
      earlier?: Earlier
    } = {},
  ) {
    super(message)
  }
}

/**
 * Ends the call; the person reads the message, under the form's field of this name when there is one.
 * Whatever the call has written is undone.
 */
export function refuse(message: string, field?: string): never {
  throw new Refusal('error', message, { field })
}

/** The same for a record that somebody has deleted meanwhile: a page that shows it closes. */
export function refuseGone(message = '记录不存在或已被删除'): never {
  throw new Refusal('error', message, { isGone: true })
}

/** With a message, a page that shows the record closes, as for one that is gone. */
export function refuseAccess(message = ''): never {
  throw new Refusal('noPermit', message, message ? { isGone: true } : {})
}
