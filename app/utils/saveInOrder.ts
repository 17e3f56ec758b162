let lastSave: Promise<unknown> = Promise.resolve()

/**
 * Starts `save` when all earlier ones have ended: the last choice wins, and the server doesn't mistake the one before
 * for somebody else's change.
 */
export function saveInOrder<Reply>(save: () => Promise<Reply>) {
  const reply = lastSave.then(save)
  lastSave = reply.catch(() => undefined)
  return reply
}
