/*
 * Serves the categories of cash records by binding the shared `dictionary` to the list 'cash/type'
 * and exporting its operations as endpoints.
 */
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, role } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { cashRecord } from '../../tables/cash'

/**
 * `checkContent` in rec.ts looks categories up by this same list name and by `inOut` in their
 * details, so both places must change together.
 */
const { entriesOf, create, rename, remove } = dictionary({
  list: 'cash/type',
  id: 'typeId',
  name: 'typeName',
  details: { inOut: fields.inOut },
  noun: '分类',
  changedBy: role('操作员'),
  usedIn: cashRecord.typeId,
})
export { create, rename as updateTypeName, remove as delete }

/** Categories of income and expenses. The request's field `inOut` is called `isInOut` in the reply. */
export const getList = query(
  anyMember,
  { typeId: fields.optionalId, inOut: fields.inOutOrBoth, ...fields.pagingOrAll },
  async ({ db, team }, asked) => {
    const entries = await entriesOf(db, team.teamId, asked)
    return entries.map(({ inOut: isInOut, ...entry }) => ({ ...entry, isInOut }))
  },
)
