import { sql } from 'drizzle-orm'
import { withFormulas } from '../../rules/form'
import type { Database } from '../database'
import { randomRecordId } from '../randomIds'
import { formTemplates } from '../subjects/form/templates'
import { account } from '../tables/people'
import { customForm, formRecord } from '../tables/form'
import type { SamplePeople, SamplePerson } from './people'

interface SampleForm {
  /** The template from which it was made. */
  template: string
  values: Partial<typeof customForm.$inferInsert>
  /** What was filled in, in the order of the fields; formulas are left out. The latest comes last. */
  records: { who: SamplePerson; daysAgo: number; recStatus?: string; values: readonly string[] }[]
}

export async function addSampleForms(db: Database, teamId: string, people: SamplePeople, forms: readonly SampleForm[]) {
  const accounts = await db.select().from(account)
  for (const { template, values, records } of forms) {
    const { createdAt: _, ...design } = formTemplates.find(({ formName }) => formName === template)!
    const formId = randomRecordId()
    const [form] = await db
      .insert(customForm)
      .values({ ...design, ownerUserId: people.lin, ...values, formId, teamId })
      .returning()
    const { fieldList, recStatus } = form!
    const typed = fieldList.filter(({ fieldType }) => fieldType !== '公式框')
    await db.insert(formRecord).values(
      records.map(({ who, daysAgo, values, ...record }, place) => ({
        ...{ recId: randomRecordId(), teamId, formId, recNo: place + 1, creatorUserId: people[who] },
        creatorUserName: accounts.find(({ userId }) => userId === people[who])!.userName,
        recStatus: record.recStatus ?? recStatus.split(',')[0],
        fieldValues: withFormulas(
          fieldList,
          Object.fromEntries(typed.map(({ fieldId }, index) => [fieldId, values[index] ?? ''])),
        ),
        createDate: sql`date_trunc('minute', localtimestamp) - ${daysAgo} * interval '1 day'`,
      })),
    )
  }
}
