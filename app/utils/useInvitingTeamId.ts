import { useFrame } from '../shell/page'

/**
 * Returns the id of the team into which this page invites people. If the link is broken, they are told so: the usual
 * message would say that they are no longer in the team.
 */
export function useInvitingTeamId() {
  const { page } = useFrame()
  page.notMemberNotice = { message: '邀请链接已失效，请向邀请人重新要一个', confirmButtonText: '我知道了' }
  // Chat apps may cut the team's number off the link, or append words to it. No team has the number 0.
  return /^\d+/.exec(page.query.teamId ?? '')?.[0] ?? '0'
}
