import { and, desc, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { teamReportItems } from '../../domain/workrept/reports'
import { workReport, workReportItem } from '../../tables/workrept'

export const getList = query(anyMember, {}, async ({ db, team }) => ({ list: await teamReportItems(db, team.teamId) }))

const item = v.object({ fieldId: fields.optionalId, fieldName: fields.text('项目名称', 50) })

/**
 * Returns the id of a removed item with this name. If there are several, the item for which most reports have a number
 * comes first.
 */
async function findRemovedItem(db: Database, teamId: string, fieldName: string) {
  const { fieldId } = workReportItem
  const hasNumber = sql`jsonb_path_exists(
    ${workReport.dataList}, '$[*] ? (@.fieldId == $id && @.value != "")', jsonb_build_object('id', ${fieldId}::text))`
  const reports = sql`(select count(*) from ${workReport} where ${and(eq(workReport.teamId, teamId), hasNumber)})`
  const [removed] = await db
    .select({ fieldId })
    .from(workReportItem)
    .where(
      and(eq(workReportItem.teamId, teamId), eq(workReportItem.fieldName, fieldName), eq(workReportItem.ifValue, 'N')),
    )
    .orderBy(desc(reports), desc(fieldId))
    .limit(1)
  return removed?.fieldId
}

/**
 * Saves the data items that reports ask for, in this order. Items that are left out disappear from new reports and from
 * the statistics, but stay in reports that already have them. If an item is added again, its past numbers return to the
 * statistics.
 */
export const save = overwrite(
  administrator,
  { fieldList: v.pipe(v.array(item, '数据项目不正确'), v.maxLength(50, '数据项目不能超过50个')) },
  async ({ db, team: { teamId } }, { fieldList }) => {
    await db.update(workReportItem).set({ ifValue: 'N' }).where(eq(workReportItem.teamId, teamId))
    const items = fieldList.map((item, position) => ({ ...item, position }))
    // Existing items come first: otherwise a new item could take the id of an item that is being renamed.
    for (const item of [...items.filter((item) => item.fieldId), ...items.filter((item) => !item.fieldId)]) {
      const { fieldName, position } = item
      const fieldId = item.fieldId || (await findRemovedItem(db, teamId, fieldName))
      if (!fieldId) await db.insert(workReportItem).values({ teamId, fieldName, position })
      else {
        const changed = await db
          .update(workReportItem)
          .set({ fieldName, position, ifValue: 'Y' })
          .where(and(eq(workReportItem.teamId, teamId), eq(workReportItem.fieldId, fieldId)))
          .returning({ fieldId: workReportItem.fieldId })
        if (!changed.length) refuse('数据项目不存在')
      }
    }
    return saved()
  },
)
