export const applyStatuses = ['草稿', '审批中', '已通过', '已否决', '已退回'] as const
export type ApplyStatus = (typeof applyStatuses)[number]

/** Decisions that an approver can take, with the text that is stored as the step's result. */
export const decisions = { allow: '同意', reject: '拒绝', back: '退回' } as const
export type Decision = keyof typeof decisions

/** The applicant may `edit` an application. Its approver may `change` it before deciding. */
export type FlowAction = 'edit' | 'delete' | 'submit' | 'recall' | 'decide' | 'forward' | 'change'

interface FlowViewer {
  isApplicant: boolean
  /** True for the approver whose turn it is, or for the administrator if that approver has left the team. */
  isApprover: boolean
  isAdministrator: boolean
}

/** Returns what a person may do with an application in this status. */
export function flowActions(
  status: ApplyStatus,
  { isApplicant, isApprover, isAdministrator }: FlowViewer,
): FlowAction[] {
  const ofAdministrator: FlowAction[] = isAdministrator ? ['delete'] : []
  switch (status) {
    case '草稿':
      return isApplicant ? ['delete', 'edit', 'submit'] : ofAdministrator
    case '已退回':
      return isApplicant ? ['delete', 'edit'] : ofAdministrator
    case '审批中':
      return [
        ...(isApplicant ? (['recall'] as const) : ofAdministrator),
        ...(isApprover ? (['decide', 'forward', 'change'] as const) : []),
      ]
    case '已通过':
    case '已否决':
      return ofAdministrator
  }
}
