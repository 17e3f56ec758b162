/** Address that opens a page on top of the home page, after signing in if necessary. */
export const deepLinkPath = (route: string) => `/office/home/main?goto=${encodeURIComponent(route)}`

/** Page on which people apply to join the team. */
export const invitationRoute = ({ projectId, teamId }: { projectId: string; teamId: string }) =>
  `/${projectId}/user/apply?teamId=${teamId}`
