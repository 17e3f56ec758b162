import { and, eq, isNull, lte, or } from 'drizzle-orm'
import * as v from 'valibot'
import { actTypes } from '../../../rules/crm'
import { command, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordReader } from '../../subjects/crmRecords'
import { crmAct, crmRecord } from '../../tables/crm'

/** Notes what was done about a lead or customer. The latest follow-up shows in the lists. */
export const create = command(
  recordReader,
  {
    actDate: fields.date('跟进日期'),
    actType: v.picklist(actTypes, '请选择跟进方式'),
    detail: fields.requiredText('跟进内容', 5000),
  },
  async ({ db, member, record: { cusId, teamId } }, act) => {
    await db.insert(crmAct).values({ ...act, cusId, teamId, editorId: member.userId })
    const { lastActDate } = crmRecord
    await db
      .update(crmRecord)
      .set({ lastActType: act.actType, lastActDate: act.actDate, lastActDetail: act.detail })
      .where(and(eq(crmRecord.cusId, cusId), or(isNull(lastActDate), lte(lastActDate, act.actDate))))
    return saved()
  },
)
