type RefusalState = 'error' | 'sessionTimeout' | 'noTeam' | 'noMember' | 'noPermit'

/**
 * The lost reply to a form that was saved. If the person changes the form and sends it again, the server refuses it and
 * returns this.
 */
export interface EarlierSubmission {
  /** The effect of sending the form again; see server/README.md, "Forms that arrive twice". */
  meaning: 'change' | 'creation'
  reply: object
}

/** Thrown to end a call with one of the states that pages treat as a failure. */
export class Refusal extends Error {
  constructor(
    readonly state: RefusalState,
    message = '',
    /**
     * Details for the page. `mistakes` has a message for each wrong field; `at` is the path of the first wrong value,
     * for other programs.
     */
    readonly about: {
      field?: string
      at?: string
      mistakes?: Record<string, string>
      isGone?: true
      isOutdated?: true
      /** The demo account was refused: the person can go on after signing in as themselves. */
      isNotForDemo?: true
      /**
       * Id of the transaction that saved the form's first version. The page names it in later requests: the server
       * would otherwise take that version for somebody else's change, and refuse them.
       */
      wrote?: string
      earlier?: EarlierSubmission
    } = {},
  ) {
    super(message)
  }
}

/**
 * Ends the call and undoes all that it has written. The page shows the message, below the form's `field` if there is
 * one.
 */
export function refuse(message: string, field?: string): never {
  throw new Refusal('error', message, { field })
}

/**
 * Refuses a form with a message for each wrong field. Does nothing if there are no `mistakes`. The refusal's own message
 * joins them all, for pages without these fields, such as a draft's details.
 */
export function refuseMistakes(mistakes: Record<string, string>) {
  const [field] = Object.keys(mistakes)
  if (field) throw new Refusal('error', Object.values(mistakes).join('\n'), { field, mistakes })
}

/** Like `refuse`, for a record that has been deleted: the page that shows it closes. */
export function refuseGone(message = '记录不存在或已被删除'): never {
  throw new Refusal('error', message, { isGone: true })
}

/**
 * Refuses a caller who lacks the right. Without a `message`, the app shows its usual one. With a `message`, it shows
 * that, and closes the record's page.
 */
export function refuseAccess(message = ''): never {
  throw new Refusal('noPermit', message, message ? { isGone: true } : {})
}
