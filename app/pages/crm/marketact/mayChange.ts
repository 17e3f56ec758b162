import { getUserId } from '@/app/utils/session'
import type { useTeam } from '@/app/utils/useTeam'

/** Supervisors, and whoever wrote down the activity or that a customer takes part in it. */
export const mayChange = (team: ReturnType<typeof useTeam>, record?: { editorId: string }) =>
  !!record && (team.isSupervisor || record.editorId === getUserId())
