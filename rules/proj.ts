export const priorities = ['普通', '紧急'] as const
export type Priority = (typeof priorities)[number]

/** States by which reports count tasks: finished in time, finished late, in progress, overdue. */
export const taskStates = ['按时完成', '延期完成', '进行中', '已延期'] as const

export const maxTaskFiles = 9

interface Access {
  ifPrivate: 'Y' | 'N'
  ownerUserId: string
  memberUserIds: readonly string[]
}

/**
 * Whether this person may open the project: private ones are for their owner and members. Supervisors may also open
 * private projects whose owner has left the team, but this function doesn't check that.
 */
export const mayOpenProject = ({ ifPrivate, ownerUserId, memberUserIds }: Access, userId: string) =>
  ifPrivate === 'N' || ownerUserId === userId || memberUserIds.includes(userId)
