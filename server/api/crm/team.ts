import { and, asc, eq, inArray, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { command, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, signedIn, supervisor } from '../../calls/guards'
import type { StatusTimeLimits } from '../../domain/crm/alerts'
import { isInTeam } from '../../domain/members'
import { changeSettings, readTeam, settingsOf, type TeamRecord } from '../../domain/teamRecord'
import { dictionaryEntry } from '../../tables/dictionary'
import { team as teams, teamMember } from '../../tables/teams'

interface BoundTeams {
  jxcTeamId?: string
  jxcTeamName?: string
  /** "N" if the inventory team has been dissolved. */
  jxcTeamIfValue?: string
  workreptTeamId?: string
  workreptTeamName?: string
  workreptTeamIfValue?: string
  /** Whether the caller is a member of the work report team. */
  ifInWorkreptTeam?: 'Y' | 'N'
}

/**
 * Like `getInfo` of every product, with the names of the bound teams in addition. They are empty if no team is bound:
 * without these fields, phones would keep the former ones.
 */
export const getInfo = query(signedIn, { teamId: fields.id }, async ({ db, call }, { teamId }) => {
  const record: TeamRecord & BoundTeams = await readTeam(db, call, teamId)
  // People outside the team, and everybody once it is dissolved, learn nothing else about it.
  if (record.ifValue === 'N') return record
  const { jxcTeamId = '', workreptTeamId = '' } = record
  const boundIds = [jxcTeamId, workreptTeamId].filter(Boolean)
  const bound = await db.select().from(teams).where(inArray(teams.teamId, boundIds))
  const [jxcTeam, workreptTeam] = [jxcTeamId, workreptTeamId].map((id) => bound.find(({ teamId }) => teamId === id))
  const isCaller = and(isInTeam(workreptTeamId), eq(teamMember.userId, call.userId!))
  const isInWorkreptTeam = !!workreptTeamId && (await db.$count(teamMember, isCaller)) > 0
  return {
    ...record,
    jxcTeamName: jxcTeam?.teamName ?? '',
    jxcTeamIfValue: jxcTeam?.ifValue ?? '',
    workreptTeamName: workreptTeam?.teamName ?? '',
    workreptTeamIfValue: workreptTeam?.ifValue ?? '',
    ifInWorkreptTeam: isInWorkreptTeam ? 'Y' : 'N',
  }
})

export const updateCusLabel = overwrite(
  supervisor,
  { cusLabel: fields.requiredText('客户名称', 10) },
  async ({ db, team }, { cusLabel }) => {
    await changeSettings(db, team, { cusLabel })
    return { cusLabel }
  },
)

/** An endpoint that turns a setting on or off. The request's field has the setting's name. */
const settingSwitch = <Flag extends string>(flag: Flag) =>
  command(administrator, { [flag]: fields.yesNo } as Record<Flag, typeof fields.yesNo>, async ({ db, team }, body) => {
    const changed = { [flag]: (body as unknown as Record<Flag, string>)[flag] }
    await changeSettings(db, team, changed)
    return changed
  })
export const updateIfEnablePublicLead = settingSwitch('ifEnablePublicLead')
export const updateIfFreeClainLead = settingSwitch('ifFreeClainLead')
export const updateIfEnablePublicCus = settingSwitch('ifEnablePublicCus')
export const updateIfFreeClainCus = settingSwitch('ifFreeClainCus')

const statuses = eq(dictionaryEntry.list, 'crm/cusstatus')
const noRule: StatusTimeLimits = { ifEnableSaleProcess: 'N', alertDay: '', setPublicDay: '' }

/** How long records may stay in each status. */
export const getSalesProcessInfo = query(administrator, {}, async ({ db, team }) => {
  const { ifEnableSaleProcess, advanceNoticeDay } = settingsOf(team)
  const { entryId, name, details } = dictionaryEntry
  const found = await db
    .select({ entryId, name, details })
    .from(dictionaryEntry)
    .where(and(eq(dictionaryEntry.teamId, team.teamId), statuses))
    .orderBy(asc(entryId))
  return {
    team: { ifEnableSaleProcess: String(ifEnableSaleProcess), advanceNoticeDay: String(advanceNoticeDay) },
    cusStatusList: found.map(({ entryId, name, details }) => {
      const { ifEnableSaleProcess, alertDay, setPublicDay } = { ...noRule, ...details }
      return { statusId: entryId, status: name, ifEnableSaleProcess, alertDay, setPublicDay }
    }),
  }
})

/** A number of days as text; "" for none. */
const days = (label: string) =>
  v.pipe(v.union([v.literal(''), fields.wholeNumber(label, 0, 3650)], `${label}必须是整数`), v.transform(String))

export const updateSaleProcess = overwrite(
  administrator,
  {
    ifEnableSaleProcess: fields.yesNo,
    advanceNoticeDay: days('提醒天数'),
    cusStatusList: v.array(
      v.object({
        statusId: fields.id,
        ifEnableSaleProcess: fields.yesNo,
        alertDay: days('销售过程天数'),
        setPublicDay: days('丢入公海天数'),
      }),
      '请先加载状态',
    ),
  },
  async ({ db, team }, { ifEnableSaleProcess, advanceNoticeDay, cusStatusList }) => {
    await changeSettings(db, team, { ifEnableSaleProcess, advanceNoticeDay })
    await db
      .update(dictionaryEntry)
      .set({ details: sql`${dictionaryEntry.details} || (rule - 'statusId')` })
      .from(sql`jsonb_array_elements(${JSON.stringify(cusStatusList)}::jsonb) rule`)
      .where(
        and(
          eq(dictionaryEntry.entryId, sql`(rule ->> 'statusId')::bigint`),
          eq(dictionaryEntry.teamId, team.teamId),
          statuses,
        ),
      )
    return saved(null, '成功')
  },
)
