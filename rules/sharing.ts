/** Address that opens a page on top of the home page, after signing in if necessary. */
export const deepLinkPath = (route: string) => `/office/home/main?goto=${encodeURIComponent(route)}`

/** Address of the page on which people apply to join the team. `projectId` is the team's product, such as "crm". */
export const invitationRoute = ({ projectId, teamId }: { projectId: string; teamId: string }) =>
  `/${projectId}/user/apply?teamId=${teamId}`
