import type { EarlierSubmission } from '@/server/calls/refusal'

/** Error of a failed request. `request` itself tells the person about it, so callers needn't catch it. */
export class HandledError extends Error {
  /** Set this in a `catch`, before any `await`, if the caller shows a better message: `request` then shows none. */
  isTold = false

  constructor(
    /**
     * "network" if no reply came; "gone" or "outdated" if others have deleted or changed the record; "notForDemo" if a
     * real team refuses the demo account; "cancelled" after `cancelSave()`; "interrupted" if a question of `confirm` was
     * closed without an answer; otherwise the reply's `state`.
     */
    readonly reason: string,
    message = '',
    /** The field of the request's body that the message is about. */
    readonly field?: string,
    /** Messages by field, if the server has found several mistakes. */
    readonly mistakes: Readonly<Record<string, string>> = field ? { [field]: message } : {},
    readonly earlier?: EarlierSubmission,
  ) {
    super(message)
  }
}
