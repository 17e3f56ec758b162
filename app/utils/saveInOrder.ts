let lastSave: Promise<unknown> = Promise.resolve()

/**
 * Starts `save` only when all earlier saves have ended. Otherwise an older choice could win, or the server could take
 * it for somebody else's change.
 */
export function saveInOrder<Reply>(save: () => Promise<Reply>) {
  const reply = lastSave.then(save)
  lastSave = reply.catch(() => undefined)
  return reply
}
