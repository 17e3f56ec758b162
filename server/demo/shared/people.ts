/** The people of the sample company. `subject` is their id in the simulated sign-in with WeChat. */
export const samplePeople = [
  { subject: 'lin', userName: '林小满', groupName: '', about: '两家公司的老板，就是演示帐号' },
  { subject: 'zhao', userName: '赵立春', groupName: '生产部', about: '主管' },
  { subject: 'sun', userName: '孙芒种', groupName: '销售部', about: '员工' },
  { subject: 'zhou', userName: '周白露', groupName: '生产部', about: '员工' },
  { subject: 'wu', userName: '吴霜降', groupName: '财务部', about: '财务' },
  { subject: 'ayi', userName: '阿依古丽·买买提热依木', groupName: '销售部', about: '员工' },
  { subject: 'new', userName: '郑新来', groupName: '', about: '还没有加入任何团队' },
] as const

/** Short name of a sample person in this code, such as "lin". */
export type SamplePersonKey = (typeof samplePeople)[number]['subject']

/** User ids of the sample people. */
export type SampleUserIds = Record<SamplePersonKey, string>
