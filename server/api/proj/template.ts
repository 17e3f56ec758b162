import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { builtInTemplates } from '../../domain/proj/templates'

/** Templates that come with the system. A team's own templates are stored as projects. */
export const getList = query(signedIn, {}, async () =>
  builtInTemplates.map(({ projectId, projectName }) => ({ projectId, projectName })),
)
