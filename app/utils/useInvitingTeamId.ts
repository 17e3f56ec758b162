import { useFrame } from '../shell/page'

/**
 * Returns the id of the team into which this page invites people, or "0" if the link has none. If the server then finds
 * no such team, the person is told that the link is broken, not that they are no longer in the team.
 */
export function useInvitingTeamId() {
  const { page } = useFrame()
  page.notMemberNotice = { message: '邀请链接已失效，请向邀请人重新要一个', confirmButtonText: '我知道了' }
  // Chat apps may cut the team's number off the link, or append words to it. No team has the number 0.
  return /^\d+/.exec(page.query.teamId ?? '')?.[0] ?? '0'
}
