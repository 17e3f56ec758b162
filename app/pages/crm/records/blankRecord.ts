import type { BuiltInFieldId } from '@/rules/crm'

/** Initial values in the form of a lead or customer. */
export const blankRecord = ({
  ifPublic,
  // Id of the member who has shared the form: some links name it `userId`, others `shareByUserId`.
  userId = '',
  shareByUserId = userId,
  agentId = '',
}: Readonly<Record<string, string>>) => ({
  cusNo: '',
  cusName: '',
  ifPublic: (ifPublic === 'Y' ? 'Y' : 'N') as 'Y' | 'N',
  salesId: shareByUserId,
  salesName: '',
  cusStatus: '',
  tag: '',
  level: '',
  manName: '',
  mobile: '',
  tel: '',
  sex: '' as '' | '男' | '女',
  birthDate: '',
  idCardNo: '',
  region: '',
  address: '',
  gpsJd: '',
  gpsWd: '',
  comeFrom: '',
  remark: '',
  agentId,
  companyKey: '',
  /** Values of the team's own fields by their ids. */
  own: {} as Record<string, string>,
  ifNoticeSalesAfterCreate: 'N' as 'Y' | 'N',
})
export type RecordFieldName = keyof ReturnType<typeof blankRecord>

/** Fields by which duplicates are found. */
export const identifyingFields: readonly BuiltInFieldId[] = ['cusNo', 'cusName', 'manName', 'mobile', 'tel']

/** Name of a form field in the team's field settings. */
export const fieldIdInSettings = (name: string) => ({ salesId: 'salesName', birthDate: 'birthdate' })[name] ?? name
