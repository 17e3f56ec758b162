import { HandledError } from '../shell/handledError'

/**
 * Loads a document that members share by a link. The sender's address has both ids, because WeChat's own menu sends it as it
 * is: people whom the server refuses as members get what the link opens.
 */
export async function loadShared<Own, Shared>(
  { id, guid }: { id?: string; guid?: string },
  loadAsMember: (id: string) => Promise<Own>,
  loadByLink: (guid: string) => Promise<Shared>,
) {
  if (!guid) return loadAsMember(id ?? '')
  if (!id) return loadByLink(guid)
  return loadAsMember(id).catch((error: HandledError) => {
    if (!['noTeam', 'noMember', 'noPermit', 'notForDemo'].includes(error.reason)) throw error
    error.isTold = true
    return loadByLink(guid)
  })
}
