/*
 * Builds sample forms from the built-in templates and fills them with submitted records. The
 * sample data names a template, the settings to change and the answers as plain lists; `addForms`
 * turns these into rows. Each form is inserted before its records, because the fields, statuses
 * and numbering are taken from the saved form. Records are added one after another, in the order
 * they are listed.
 */
import { addDays, today } from '../../rules/dates'
import { withFormulas } from '../../rules/form'
import type { Database } from '../database'
import { randomSharedRecordId } from '../randomIds'
import { formTemplates } from '../domain/form/templates'
import { nextRecordNumber } from '../domain/numbering'
import { account } from '../tables/people'
import { customForm, formRecord } from '../tables/form'
import { dateAgo, variedTime } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

interface SampleForm {
  /** Name of the template that the form is made from. */
  template: string
  /**
   * Settings that replace those of the template, such as another name or owner; whatever is not
   * given stays as in the template.
   */
  values: Partial<typeof customForm.$inferInsert>
  /** Submitted records, the latest last. `values` are in the order of the form's fields, without calculated ones. */
  records: { who: SamplePersonKey; daysAgo: number; recStatus?: string; values: readonly string[] }[]
}

/** Adds forms for orders, repairs and a baking class, with records of members and customers. */
export const addSampleRecords = (db: Database, teamId: string, people: SampleUserIds) =>
  addForms(db, teamId, people, [
    {
      template: '订货单',
      values: {
        formName: '蛋糕预订',
        remark: '请至少提前一天预订，生日蛋糕请在备注里写上要写的字。',
        dataAdminerId: people.zhao,
      },
      records: [
        {
          ...{ who: 'sun', daysAgo: 6, recStatus: '已送达' },
          values: ['八寸草莓蛋糕', '168', '1', dateAgo(4), '13800000021', '建设路12号'],
        },
        {
          ...{ who: 'new', daysAgo: 5, recStatus: '已送达' },
          values: ['杯子蛋糕', '12.5', '24', dateAgo(3), '13800000022', '实验小学三年级二班'],
        },
        {
          ...{ who: 'zhou', daysAgo: 2, recStatus: '已确认' },
          values: ['六寸巧克力蛋糕', '128', '2', addDays(today(), 1), '13800000023', '到店自取'],
        },
        {
          ...{ who: 'new', daysAgo: 0 },
          values: ['曲奇礼盒', '68', '10', addDays(today(), 3), '13800000022', '青年路8号创业大厦5楼'],
        },
      ],
    },
    {
      template: '设备报修',
      values: { ifAllowPublicCreate: 'N', ifAllowAllMemberCreate: 'Y', ownerUserId: people.zhao },
      records: [
        {
          ...{ who: 'zhao', daysAgo: 8, recStatus: '已修好' },
          values: ['和面机', '后厨', '马上', '搅拌钩松动，声音很大'],
        },
        {
          ...{ who: 'zhou', daysAgo: 3, recStatus: '处理中' },
          values: ['展示柜', '前厅', '尽快', '第二层灯不亮，温度正常'],
        },
        { who: 'wu', daysAgo: 1, values: ['打印机', '办公室', '不急', '打出来的小票很淡'] },
      ],
    },
    {
      template: '活动报名',
      values: { formName: '亲子烘焙课报名', remark: '本周六在店里，每场最多八个家庭。' },
      records: [
        { who: 'new', daysAgo: 2, recStatus: '已确认', values: ['13800000022', '2', '上午场'] },
        { who: 'zhou', daysAgo: 1, values: ['13800000023', '3', '下午场', '孩子对花生过敏'] },
      ],
    },
  ])

async function addForms(db: Database, teamId: string, people: SampleUserIds, forms: readonly SampleForm[]) {
  // Read once for all forms, because each record also stores the name of its creator beside the
  // id.
  const accounts = await db.select().from(account)
  for (const { template, values, records } of forms) {
    // The template is found by its exact name, and a name that matches none throws. Its createdAt
    // is taken out so that the new form doesn't carry the template's date.
    const { createdAt: _, ...design } = formTemplates.find(({ formName }) => formName === template)!
    const formId = randomSharedRecordId()
    // Later spreads win: lin owns a form unless `values` names someone else, as 设备报修 does with
    // zhao. The new formId and the team come last, so nothing in the sample data can replace them.
    const [form] = await db
      .insert(customForm)
      .values({ ...design, ownerUserId: people.lin, ...values, formId, teamId })
      .returning()
    const { fieldList, recStatus } = form!
    // Formula fields are skipped so that the answers line up with the fields people fill in. If
    // they were counted, each answer after a formula would move to the wrong field.
    const typed = fieldList.filter(({ fieldType }) => fieldType !== '公式框')
    for (const { who, daysAgo, values, ...record } of records) {
      // A record without a status gets the first one in the form's comma-separated list. Missing
      // answers at the end become empty text: the first entry for 活动报名 has three answers and the
      // second has four, so a fourth field stays empty in the first. `withFormulas` receives the
      // full field list, formula fields included.
      await db.insert(formRecord).values({
        ...{ recId: randomSharedRecordId(), teamId, formId, creatorUserId: people[who] },
        recNo: await nextRecordNumber(db, form!),
        creatorUserName: accounts.find(({ userId }) => userId === people[who])!.userName,
        recStatus: record.recStatus ?? recStatus.split(',')[0],
        fieldValues: withFormulas(
          fieldList,
          Object.fromEntries(typed.map(({ fieldId }, index) => [fieldId, values[index] ?? ''])),
        ),
        createDate: variedTime(daysAgo),
      })
    }
  }
}
