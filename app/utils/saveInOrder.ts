let lastSave: Promise<unknown> = Promise.resolve()

/**
 * Starts `save` only when all earlier saves have ended. Otherwise the older choice could arrive last and win, or the
 * server could take it for somebody else's change and refuse the newer one.
 */
export function saveInOrder<Reply>(save: () => Promise<Reply>) {
  const reply = lastSave.then(save)
  lastSave = reply.catch(() => undefined)
  return reply
}
