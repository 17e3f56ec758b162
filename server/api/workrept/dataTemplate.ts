import { and, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { teamReportItems } from '../../domain/workrept/reports'
import { workReportItem } from '../../tables/workrept'

export const getList = query(anyMember, {}, async ({ db, team }) => ({ list: await teamReportItems(db, team.teamId) }))

const item = v.object({ fieldId: fields.optionalId, fieldName: fields.text('项目名称', 50) })

/**
 * Saves the data items that reports ask for, in this order. Items that are left out disappear from new reports, but
 * stay in reports that already have them.
 */
export const save = overwrite(
  administrator,
  { fieldList: v.pipe(v.array(item, '数据项目不正确'), v.maxLength(50, '数据项目不能超过50个')) },
  async ({ db, team: { teamId } }, { fieldList }) => {
    await db.update(workReportItem).set({ ifValue: 'N' }).where(eq(workReportItem.teamId, teamId))
    for (const [position, { fieldId, fieldName }] of fieldList.entries()) {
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
