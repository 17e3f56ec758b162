/*
 * Builds the endpoints for the list of statuses from the shared dictionary, where each entry also
 * carries a sales stage.
 */
import { sql } from 'drizzle-orm'
import * as v from 'valibot'
import { salesStages } from '../../../rules/crm'
import { anyMember, supervisor } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { crmRecord } from '../../tables/crm'
import { dictionaryEntry } from '../../tables/dictionary'

/**
 * `strpos` gives the position of an entry's stage within the joined stages, so earlier stages sort
 * first. An omitted `sysStatus` becomes the first stage.
 */
const { getCountedList, create, update, remove } = dictionary({
  list: 'crm/cusstatus',
  id: 'statusId',
  name: 'status',
  details: { sysStatus: v.optional(v.picklist(salesStages, '请选择系统值'), salesStages[0]) },
  noun: '状态',
  addedBy: anyMember,
  changedBy: supervisor,
  keptIn: [crmRecord.cusStatus],
  // Lists statuses in the order of the sales stages, not in the order of their creation.
  order: sql`strpos(${salesStages.join()}, ${dictionaryEntry.details} ->> 'sysStatus')`,
})
export { getCountedList as getList, create, update, remove as delete }
