/*
 * Supplies a fixed list of ready-made forms, built in memory when the module loads, without a
 * database query. Each entry gives its fields as short tuples, and `template` expands them into
 * the same `CustomForm` shape that a stored form has. Settings that an entry doesn't mention come
 * from the defaults in `template`. The formula in the order form spells out the names of two
 * fields beside it, so a change to those names concerns the formula too.
 */
import type { FormField } from '../../../rules/form'
import type { CustomForm } from './records'

/** A field's name, with "*" if it is required, its type, and its options or formula. */
type TemplateField = [name: string, type: FormField['fieldType'], data?: string]

/**
 * Field ids follow the position: the first field gets `_1`, so inserting one in the middle shifts
 * the ids of those after it. '手机*' becomes the name '手机' with `ifRequire` 'Y'. `rest` is spread
 * last and therefore overrides the defaults.
 */
const template = (
  formId: string,
  formName: string,
  remark: string,
  fields: readonly TemplateField[],
  rest: Partial<CustomForm> = {},
): CustomForm => ({
  formId,
  formName,
  remark,
  teamId: '0',
  ownerUserId: '0',
  dataAdminerId: null,
  fieldList: fields.map(([name, fieldType, fieldData = ''], index) => ({
    fieldId: `_${index + 1}`,
    fieldName: name.replace('*', ''),
    fieldType,
    fieldData,
    ifRequire: name.endsWith('*') ? 'Y' : 'N',
    ifPrivate: 'N',
    remark: '',
  })),
  recStatus: '',
  ifValue: 'Y',
  ifEnableCreatorEdit: 'Y',
  ifPostOnlyOne: 'N',
  createdAt: '',
  ifAllowPublicCreate: 'Y',
  ifAllowAllMemberCreate: 'N',
  createUserIds: '',
  ifAllowPublicRead: 'N',
  ifAllowAllMemberRead: 'Y',
  readUserIds: '',
  ...rest,
})

/** Templates for new forms. Their ids are smaller than any random id, so that no real form has the same. */
export const formTemplates: readonly CustomForm[] = [
  template(
    '1',
    '活动报名',
    '请在活动开始前一天填写，名额以收到的先后为准。',
    [
      ['手机*', '手机框'],
      ['参加人数*', '数字框'],
      ['参加场次*', '单选框', '上午场,下午场'],
      ['备注', '多行框'],
    ],
    { recStatus: '已报名,已确认,已取消', ifPostOnlyOne: 'Y' },
  ),
  template('2', '满意度调查', '您的意见会帮助我们做得更好。', [
    ['总体评价*', '单选框', '很满意,满意,一般,不满意'],
    ['哪些方面做得好', '多选框', '产品,服务,环境,价格'],
    ['建议', '多行框'],
  ]),
  template(
    '3',
    '设备报修',
    '请写清楚设备在哪里、出了什么问题，有照片更好。',
    [
      ['设备*', '单行框'],
      ['位置*', '单行框'],
      ['紧急程度*', '单选框', '不急,尽快,马上'],
      ['问题*', '多行框'],
      ['照片', '文件框'],
    ],
    { recStatus: '待处理,处理中,已修好' },
  ),
  template(
    '4',
    '订货单',
    '提交后我们会尽快与您联系。',
    [
      ['商品*', '单行框'],
      ['单价*', '数字框'],
      ['数量*', '数字框'],
      ['金额', '公式框', '单价×数量'],
      ['送货日期*', '日期框'],
      ['联系手机*', '手机框'],
      ['送货地址*', '多行框'],
    ],
    { recStatus: '待确认,已确认,已送达', ifAllowAllMemberRead: 'Y' },
  ),
  template('5', '来访登记', '', [
    ['单位', '单行框'],
    ['手机*', '手机框'],
    ['来访时间*', '日期时间框'],
    ['事由*', '多行框'],
    ['签名*', '签名框'],
  ]),
  template('6', '每日巡检', '', [
    ['地点*', '扫码框'],
    ['检查项目*', '多选框', '门窗,水电,消防,卫生'],
    ['有无问题*', '单选框', '正常,有问题'],
    ['说明', '多行框'],
    ['照片', '文件框'],
  ]),
]
