import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { projectTemplates } from '../../domain/proj/templates'

/** Those that come with the system; a team's own are projects. */
export const getList = query(signedIn, {}, async () =>
  projectTemplates.map(({ projectId, projectName }) => ({ projectId, projectName })),
)
