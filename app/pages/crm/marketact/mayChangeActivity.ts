import { getUserId } from '@/app/utils/session'
import type { useTeam } from '@/app/utils/useTeam'

/** Supervisors may change activities and their customers; others only what they have added themselves. */
export const mayChangeActivity = (team: ReturnType<typeof useTeam>, record?: { editorId: string }) =>
  !!record && (team.isSupervisor || record.editorId === getUserId())
