import { tell } from '@/app/shell/dialogs'
import { open } from '@/app/shell/stack'
import type { useTeam } from '@/app/utils/useTeam'
import { formatDate, today, weekdayName } from '@/rules/dates'
import { closedForEditingMessage, isOpenForEditing, type ReportType } from '@/rules/workrept'

/** The period that lists show first: the current month for daily reports, the current year for others. */
export const initialListPeriod = (type: ReportType) => today().slice(0, type === '日报' ? 7 : 4)

/** Time at which a report was written; for daily reports also the weekday. */
export const reportTime = ({ createDate, reptType }: { createDate: string; reptType: ReportType }) =>
  formatDate(createDate, 'YYYY-MM-DD HH:mm') + (reptType === '日报' ? ` ${weekdayName(createDate)}` : '')

type Team = Pick<ReturnType<typeof useTeam>, 'teamId' | 'setting'>

/** Whether a report can still be changed; `endDate` is the last day of its period. */
export const isReportEditable = (team: Team, { endDate }: { endDate: string }) =>
  isOpenForEditing(endDate, Number(team.setting('allowDelayDay')))

/** Whether one's own report can still be changed. If not, says so. */
export async function checkReportEditable(team: Team, report: { endDate: string }) {
  const mayStill = isReportEditable(team, report)
  if (!mayStill) await tell(closedForEditingMessage)
  return mayStill
}

/** Opens the form in which the person changes a report, or says that it can no longer be changed. */
export async function editReport(
  team: Team,
  report: { recId: string; reptDate: string; reptType: ReportType; endDate: string },
) {
  const { recId, reptDate, reptType } = report
  if (await checkReportEditable(team, report))
    open('/workrept/rept/edit', { recId, reptDate, reptType, teamId: team.teamId })
}
