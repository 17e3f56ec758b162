export const priorities = ['普通', '紧急'] as const
export type Priority = (typeof priorities)[number]

/** How a task stands to its due date, as reports count it. */
export const taskStates = ['按时完成', '延期完成', '进行中', '已延期'] as const

export const maxTaskFiles = 9

interface Access {
  ifPrivate: 'Y' | 'N'
  ownerUserId: string
  memberUserIds: readonly string[]
}

/** Private projects are for their owner and members. */
export const admits = ({ ifPrivate, ownerUserId, memberUserIds }: Access, userId: string) =>
  ifPrivate === 'N' || ownerUserId === userId || memberUserIds.includes(userId)
