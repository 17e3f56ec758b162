import * as v from 'valibot'
import { overwrite, saved } from '../../calls/endpoint'
import { administrator } from '../../calls/guards'
import { changeSettings } from '../../domain/teamRecord'

export const updateReportTemplate = overwrite(
  administrator,
  // Unlike `fields.text`, keeps blank lines at both ends: people may fill them in.
  { reportTemplate: v.pipe(v.string('模板内容不正确'), v.maxLength(500, '模板内容不能超过500个字')) },
  async ({ db, team }, { reportTemplate }) => {
    await changeSettings(db, team, { reportTemplate })
    return saved()
  },
)
