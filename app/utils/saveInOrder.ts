let lastSave: Promise<unknown> = Promise.resolve()

/** Begins when all that was handed over before has ended: the last save wins, and none takes another for a stranger's. */
export function saveInOrder<Reply>(save: () => Promise<Reply>) {
  const reply = lastSave.then(save)
  lastSave = reply.catch(() => undefined)
  return reply
}
