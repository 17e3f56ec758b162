/*
 * Builds the endpoints for a team's notice categories from the shared dictionary, with keptIn
 * pointing at the notice column that holds a category's name.
 */
import { supervisor } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { notice } from '../../tables/notice'

const { getCountedList, create, update, remove } = dictionary({
  list: 'notice/noticetype',
  id: 'noticeTypeId',
  name: 'noticeType',
  noun: '分类',
  changedBy: supervisor,
  keptIn: [notice.noticeType],
})
export { getCountedList as getList, create, update, remove as delete }
