import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { projectTemplates } from '../../domain/proj/templates'

/** Templates that come with the system. A team's own templates are stored as projects. */
export const getList = query(signedIn, {}, async () =>
  projectTemplates.map(({ projectId, projectName }) => ({ projectId, projectName })),
)
