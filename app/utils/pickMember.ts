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
export const pickMember = ({ orEveryone, orSupervisor, orFormer }: OneOf = {}) =>
  pick<Member>({
    ifAddAll: orEveryone && 'Y',
    fromForm: orSupervisor && 'Y',
    offersFormer: orFormer && 'Y',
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

/** A member with a group and a phone number, as far as the list has them. */
type Describable = Pick<Member, 'userId' | 'userName'> & Partial<Pick<Member, 'groupName' | 'mobile'>>

/** The member's group and the end of their phone number, as far as they have any. */
export const describeMember = ({ groupName, mobile }: Describable) =>
  [groupName, mobile && `手机尾号${mobile.slice(-4)}`].filter(Boolean).join('，')

/**
 * Descriptions of the members who share their name with others, by user id. `advice` is added to descriptions that don't
 * tell these members apart.
 */
export function describeNamesakes(members: readonly Describable[], advice = '') {
  const names = countEach(members.map(({ userName }) => comparableName(userName)))
  const namesakes = members.filter(({ userName }) => names.get(comparableName(userName))! > 1)
  const keyOf = (member: Describable) => `${comparableName(member.userName)} ${describeMember(member)}`
  const keys = countEach(namesakes.map(keyOf))
  const adviceOn = (member: Describable) => (keys.get(keyOf(member))! > 1 ? advice : '')
  const describe = (member: Describable) => [describeMember(member), adviceOn(member)].filter(Boolean).join('，')
  return new Map(namesakes.map((member) => [member.userId, describe(member)]))
}

/** Names by user id, with the descriptions of members who share theirs: "张伟 销售部". */
export function distinctNames(members: readonly Describable[]) {
  const namesakes = describeNamesakes(members)
  return new Map(members.map(({ userId, userName }) => [userId, `${userName} ${namesakes.get(userId) ?? ''}`.trim()]))
}

const pick = <Picked>(query: Query) => pickFrom<Picked>(`/${productOfPage(currentPage()!)}/user/pick`, query)
