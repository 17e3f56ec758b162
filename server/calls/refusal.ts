export type RefusalState = 'error' | 'sessionTimeout' | 'noTeam' | 'noMember' | 'noPermit'

/** Thrown to answer with one of the states that pages take for a failure. */
export class Refusal extends Error {
  constructor(
    readonly state: RefusalState,
    message = '',
  ) {
    super(message)
  }
}

/** Ends the call; the person reads the message. Whatever the call has written is undone. */
export function refuse(message: string): never {
  throw new Refusal('error', message)
}

export function refuseRight(): never {
  throw new Refusal('noPermit')
}
