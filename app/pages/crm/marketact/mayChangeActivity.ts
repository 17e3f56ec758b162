import { getUserId } from '@/app/utils/session'
import type { useTeam } from '@/app/utils/useTeam'

/**
 * Whether the member may change a marketing activity or one of its customers: supervisors may change all, others only
 * what they have added. False while `record` is still loading.
 */
export const mayChangeActivity = (team: ReturnType<typeof useTeam>, record?: { editorId: string }) =>
  !!record && (team.isSupervisor || record.editorId === getUserId())
