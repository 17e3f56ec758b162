import { comparableName, countEach } from '@/rules/names'
import { currentPage, type Query } from '../shell/stack'
import { pickFrom } from './pickFrom'
import type { ObjOf } from './request'
import { productOfPage } from './useTeam'

export type Member = ObjOf<'/office/user/getList'>[number]

interface OneOf {
  /** Also offers "所有人" (everybody), returned as a member whose `userId` is "". */
  orEveryone?: boolean
  /**
   * Also offers "上级主管", returned as a member whose `userId` is "supervisor": the supervisor of whoever will ask for
   * the approval.
   */
  orSupervisor?: boolean
  /** Also offers people who have left the team. Only the administrator and supervisors may see them. */
  orFormer?: boolean
  /** Also shows the group and the end of the phone number of members who share their name. */
  describesNamesakes?: boolean
}

interface SomeOf {
  /** Ids of the members ticked at first, joined by commas, or "all". */
  ticked?: string
  /** Id of a project in the product "proj": offers only its members instead of the whole team. */
  ofProject?: string
  /**
   * Label of the list that is being filled, if the page has several. If the phone drops the app, the ticks then come back
   * only in this list.
   */
  list?: string
}

/** Lets the person choose a member of this page's team. Never resolves if they go back without a choice. */
export const pickMember = ({ orEveryone, orSupervisor, orFormer, describesNamesakes }: OneOf = {}) =>
  pick<Member>({
    ifAddAll: orEveryone && 'Y',
    fromForm: orSupervisor && 'Y',
    offersFormer: orFormer && 'Y',
    describesNamesakes: describesNamesakes && 'Y',
  })

/**
 * Lets the person choose several members. `userIds` joins their ids by commas. In products with `picksEveryone`, it can
 * also be "all", which includes future members: `members` is then empty.
 */
export async function pickMembers({ ticked, ofProject, list }: SomeOf = {}) {
  const picked = await pick<Member[] | 'all'>({ ifMultiPick: 'Y', userIds: ticked, projectId: ofProject, list })
  if (picked === 'all') return { userIds: picked, members: [] }
  return { userIds: picked.map(({ userId }) => userId).join(), members: picked }
}

/** The member's group and the end of their phone number. */
export const describeMember = ({ groupName, mobile }: Member) =>
  [groupName || '未分组', mobile && `手机尾号${mobile.slice(-4)}`].filter(Boolean).join('，')

/** Descriptions of the members who share their name with others, by user id. */
export function describeNamesakes(members: readonly Member[]) {
  const names = countEach(members.map(({ userName }) => comparableName(userName)))
  const namesakes = members.filter(({ userName }) => names.get(comparableName(userName))! > 1)
  const keyOf = (member: Member) => `${comparableName(member.userName)} ${describeMember(member)}`
  const keys = countEach(namesakes.map(keyOf))
  const advice = (member: Member) => (keys.get(keyOf(member))! > 1 ? '，请先设置不同的分组' : '')
  return new Map(namesakes.map((member) => [member.userId, describeMember(member) + advice(member)]))
}

const pick = <Picked>(query: Query) => pickFrom<Picked>(`/${productOfPage(currentPage()!)}/user/pick`, query)
