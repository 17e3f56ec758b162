/*
 * Sets up the types of notices as a dictionary that only supervisors may change.
 */
import { dictionary } from '@/app/components/dictionary/dictionary'

export const noticeTypes = dictionary('/notice/noticetype', {
  id: 'noticeTypeId',
  name: 'noticeType',
  noun: '分类',
  title: '通知分类',
  pickerTitle: '通知分类',
  adds: '分类',
  mayChange: (team) => team.isSupervisor,
  deletedOn: ['row'],
})
