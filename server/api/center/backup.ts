import { listBackups, writeBackup } from '../../domain/backups'
import { dailyLimiter } from '../../calls/allowance'
import { outsideTransaction, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { logFailure } from '../../log'

export const getList = query(administrator, fields.paging, async ({ team }, { page, rows }) => ({
  list: (await listBackups(team.teamId)).slice((page - 1) * rows, page * rows),
}))

/**
 * How many backups of a team can be made in a day. This must be below the number of backups that are kept: otherwise
 * the backups of a single day could replace all older ones.
 */
const useAllowance = dailyLimiter('backup', 10, '今天备份的次数太多了，请明天再试')

export const create = outsideTransaction(administrator, {}, async ({ inDatabase, team }) => {
  await inDatabase((db) => useAllowance(db, team.teamId))
  try {
    await writeBackup(inDatabase, team)
  } catch (error) {
    logFailure('backup failed', error)
    refuse('备份没有完成，请稍后再试')
  }
  return saved(null, '备份成功')
})
