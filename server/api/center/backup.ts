import { setTimeout as pause } from 'node:timers/promises'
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

/** Apps and proxies give up waiting for a reply after a minute, and would then report a failure. */
const longestWait = 45_000

export const create = outsideTransaction(administrator, {}, async ({ inDatabase, team }) => {
  await inDatabase((db) => useAllowance(db, team.teamId))
  const written = writeBackup(inDatabase, team).then(
    () => '备份成功',
    (error) => {
      logFailure('backup failed', error)
      return ''
    },
  )
  const msg = await Promise.race([written, pause(longestWait, '内容较多，仍在备份。完成后会出现在列表里')])
  return msg ? saved(null, msg) : refuse('备份没有完成，请稍后再试')
})
