/** Stages of a sale. Each of a team's own statuses belongs to one of them. */
export const salesStages = [
  '阶段一',
  '阶段二',
  '阶段三',
  '阶段四',
  '阶段五',
  '结束-成单',
  '结束-输单',
  '结束-无效',
] as const

export const customFieldTypes = {
  textbox: '单行框',
  digit: '数字框',
  date: '日期框',
  select: '下拉框',
  多选框: '多选框',
} as const
export type CustomFieldType = keyof typeof customFieldTypes

export type RecordKind = 'cus' | 'lead'

interface SystemField {
  name: string
  /** Always shown and required. */
  isFixed?: true
  /** Leads don't have this field. */
  isForCustomers?: true
}

/**
 * Built-in fields of leads and customers. Each team chooses which of them it uses. A new field also has to be switched on:
 * it stays hidden unless `showCusSysField` or `showLeadSysField` in products/crm.ts names it.
 */
export const builtInFields = {
  cusNo: { name: '客户编号', isFixed: true, isForCustomers: true },
  cusName: { name: '名称', isFixed: true },
  salesName: { name: '业务员', isFixed: true },
  cusStatus: { name: '状态' },
  tag: { name: '标签' },
  level: { name: '级别' },
  agentName: { name: '代理商' },
  manName: { name: '联系人' },
  mobile: { name: '手机' },
  tel: { name: '座机' },
  sex: { name: '性别' },
  birthdate: { name: '出生年月' },
  idCardNo: { name: '身份证号' },
  region: { name: '地区' },
  address: { name: '地址' },
  comeFrom: { name: '来源' },
  remark: { name: '备注' },
} satisfies Record<string, SystemField>
export type BuiltInFieldId = keyof typeof builtInFields

export const builtInFieldsOf = (kind: RecordKind) =>
  Object.entries(builtInFields as Record<string, SystemField>)
    .filter(([, { isForCustomers }]) => kind === 'cus' || !isForCustomers)
    .map(([fieldId, { name, isFixed = false }]) => ({ fieldId: fieldId as BuiltInFieldId, name, isFixed }))

/** Team settings that list, joined by commas, the built-in fields that are shown and those that are required. */
export const builtInFieldSettingNames = {
  cus: { shown: 'showCusSysField', required: 'requireCusSysField' },
  lead: { shown: 'showLeadSysField', required: 'requireLeadSysField' },
} as const

/** Ways of contacting a lead or customer. */
export const actTypes = ['打电话', '发微信', '拜访', '发邮件', '其它'] as const
export type ActType = (typeof actTypes)[number]
/**
 * Types in the menu for quick follow-ups, which says "其他" instead of "其它". `toActType` returns the type to store.
 */
export const quickActTypes = ['打电话', '发微信', '拜访', '发邮件', '其他'] as const
export const toActType = (name: string) => (name === '其他' ? '其它' : name)

/** Stands for "no date" in an opportunity's expected date, in requests and replies. */
export const noDate = '0001/1/1 0:00:00'

export const emptyIfNoDate = (date: string) => (date === noDate ? '' : date)
