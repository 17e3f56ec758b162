/** What a lead or customer begins with, as the form writes it. */
export const blankRecord = ({
  ifPublic,
  // Cards and codes have different words for who sent them.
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
  /** What the team's own fields hold, by their ids. */
  own: {} as Record<string, string>,
  ifNoticeSalesAfterCreate: 'N' as 'Y' | 'N',
})
export type RecordName = keyof ReturnType<typeof blankRecord>

/** What tells one record from another. */
export const telling: readonly RecordName[] = ['cusNo', 'cusName', 'manName', 'mobile', 'tel']

/** By what name the team's choice of fields knows a field. */
export const fieldIdOf = (name: string) => ({ salesId: 'salesName', birthDate: 'birthdate' })[name] ?? name
