import { useFrame } from '../shell/page'

/** The team into which this page invites people. They are told if the link is broken, though they were never in a team. */
export function useInvitation() {
  const { page } = useFrame()
  page.farewell = { message: '邀请链接已失效，请向邀请人重新要一个', confirmButtonText: '我知道了' }
  // Chats may cut the number off or glue words to it. No team has the number 0.
  return /^\d+/.exec(page.query.teamId ?? '')?.[0] ?? '0'
}
