import { dictionary } from '@/app/components/dictionary/dictionary'

export const noticeTypes = dictionary('/notice/noticetype', {
  id: 'noticeTypeId',
  name: 'noticeType',
  noun: '分类',
  mayChange: (team) => team.isSupervisor,
  deletedOn: ['row'],
})
