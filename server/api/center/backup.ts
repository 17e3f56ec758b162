import { listBackups, writeBackup } from '../../subjects/backups'
import { errand, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator } from '../../calls/guards'
import { refuse } from '../../calls/refusal'

export const getList = query(administrator, fields.paging, async ({ team }, { page, rows }) => ({
  list: (await listBackups(team.teamId)).slice((page - 1) * rows, page * rows),
}))

export const create = errand(administrator, {}, async ({ inDatabase, team }) => {
  try {
    await inDatabase((db) => writeBackup(db, team))
  } catch (error) {
    console.error('backup failed:', error)
    refuse('备份没有完成，请稍后再试')
  }
  return saved(null, '备份成功')
})
