import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { signedIn } from '../../calls/guards'
import { renameForDirection, noteEndpoints } from '../../domain/goods/noteEndpoints'
import { readSharedNote } from '../../domain/goods/notes'

const { getListWithItem, getInfo, printNote, create, update, remove } = noteEndpoints('out')
export { getListWithItem, getInfo, printNote, create, update, remove as delete }

/** Opens a record of outgoing goods by its link, for people outside the team, too. */
export const getInfoByGuid = query(
  signedIn,
  { teamId: fields.id, guid: fields.requiredText('单据') },
  async ({ db }, { teamId, guid }) => renameForDirection('out', await readSharedNote(db, teamId, guid)),
)
