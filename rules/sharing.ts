/** The address by which one person hands a page to another: it opens above the home, after signing in if need be. */
export const shareAddress = (route: string) => `/office/home/main?goto=${encodeURIComponent(route)}`

/** The page on which one asks to join the team. */
export const invitationRoute = ({ projectId, teamId }: { projectId: string; teamId: string }) =>
  `/${projectId}/user/apply?teamId=${teamId}`
