/*
 * Builds an endpoint for each setting change the products define, keyed by project and name. All
 * of them write to the `settings` JSON in the team's row, so `endpointFor` settles in one place
 * who may make a change, which values are valid and which other flags follow.
 */
import { and, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { dependentFlags, products, settingChangesByPath, type Product, type SettingChange } from '../../products'
import { overwrite, type Endpoint } from '../calls/endpoint'
import type { YesNo } from '../database/columns'
import * as fields from '../calls/fields'
import { administrator, anyMember } from '../calls/guards'
import { refuse } from '../calls/refusal'
import { wholeTeamUserId, switchDailyReports } from '../domain/dailyReports'
import { settingsOf } from '../domain/teamRecord'
import { requireNotices } from '../external/notices'
import { team as teams } from '../tables/teams'

/**
 * Endpoints that change a team's settings, by path. Each product's settings are defined in products/, and
 * `settingChangesByPath` lists the paths.
 */
export const byPath: Record<string, Endpoint> = Object.fromEntries(
  Object.values(products).flatMap((product) =>
    Object.entries(settingChangesByPath(product)).map(([name, change]) => [
      `${product.projectId}/team/${name}`,
      endpointFor(product, change),
    ]),
  ),
)

/**
 * A change with `sentAs` takes its value from the request under that name; one without it always
 * writes its fixed `change.value`. Any member may use a switch marked for everyone, while the rest
 * needs the administrator.
 */
function endpointFor(product: Product, change: SettingChange): Endpoint {
  const { row } = change
  const isForAll = row.kind === 'switch' && row.turnedBy === 'everyone'
  const sent = 'sentAs' in change ? { [change.sentAs]: valueOf(row) } : {}
  return overwrite(isForAll ? anyMember : administrator, sent, async ({ db, team }, body) => {
    const value = 'sentAs' in change ? (body as Record<string, string | number>)[change.sentAs]! : change.value
    // True just for the step from off to on, so sending 'Y' again doesn't require notices.
    const isTurnedOn = value === 'Y' && row.kind === 'switch' && settingsOf(team)[row.flag] !== 'Y'
    if (isTurnedOn && row.notifies) requireNotices()
    const changed: Record<string, string | number> = { [row.kind === 'switch' ? row.flag : row.field]: value }
    if (value === 'N' && row.kind === 'switch') {
      // Flags that depend on this one go off in the same update.
      for (const flag of dependentFlags(product, row.flag)) changed[flag] = 'N'
    }
    const needs = value === 'Y' && row.kind === 'switch' ? row.needs : undefined
    // `||` replaces the keys in `changed` and keeps the others: {a: 'Y', b: 'N'} with {b: 'Y'}
    // becomes {a: 'Y', b: 'Y'}.
    const written = await db
      .update(teams)
      .set({ settings: sql`${teams.settings} || ${JSON.stringify(changed)}::jsonb` })
      // A setting may need another one that is on (`needs`). The update itself checks this: after a separate check,
      // somebody could turn the other one off before the update.
      .where(and(eq(teams.teamId, team.teamId), needs && sql`${teams.settings} ->> ${needs.flag} = 'Y'`))
      .returning({ teamId: teams.teamId })
    if (!written.length) refuse(needs!.message)
    // Read from `changed` and not from `value`, so it also notices when the flag went off as a
    // dependent one. 'N' is a non-empty string and passes the check below too.
    const { ifEnablePushDailyReport: isReported } = changed
    if (isReported) await switchDailyReports(db, team.teamId, wholeTeamUserId, isReported as YesNo)
    return changed
  })
}

/**
 * Choices may be negative, hence the lower bound of -100; the check then accepts listed values
 * only.
 */
function valueOf(row: SettingChange['row']) {
  if (row.kind === 'switch') return fields.yesNo
  if (row.kind === 'number') return fields.wholeNumber(row.inputLabel)
  return v.pipe(
    fields.wholeNumber(row.label, -100),
    v.check((value) => row.choices.some((choice) => choice.value === value), `请选择${row.label}`),
  )
}
