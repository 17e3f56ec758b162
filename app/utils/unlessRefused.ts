import { HandledError } from './request'

/** Returns the reply, or undefined if the server refuses this person access. Other failures are thrown. */
export const unlessRefused = <Reply>(reply: Promise<Reply>) =>
  reply.catch((error: HandledError) => {
    if (!['noTeam', 'noMember', 'noPermit', 'notForDemo'].includes(error.reason)) throw error
    error.isTold = true
    return undefined
  })
