import { reactive } from 'vue'
import { toast } from '@/app/shell/busy'
import { tell } from '@/app/shell/dialogs'
import { HandledError } from '@/app/utils/request'
import { useSave } from '@/app/utils/useSave'

interface Answer {
  stepId?: string
  remark: string
  signFileId: string
  formId: string
}

/**
 * What an approver writes and decides about the open step. Whatever comes back, `reload` shows how the application stands.
 * After a lost reply that may be the same approver's next step. The next tap still means the former one, so that the server
 * repeats its reply instead of deciding on a step that nobody has looked at.
 */
export function useDecision<Decision extends string>(
  openStepId: () => string | undefined,
  send: (decision: Decision, answer: Answer) => Promise<{ msg: string }>,
  reload: () => unknown,
) {
  const answer = reactive({ remark: '', signFileId: '' })
  let decision: Decision
  /** The first try, kept until a reply tells what has become of it. */
  let first: { stepId?: string; remark: string } | undefined

  const { save } = useSave((form) => send(decision, { ...answer, ...form, stepId: first?.stepId }), {
    about: () => first?.stepId ?? '',
    async then({ msg }) {
      const { stepId, remark } = first!
      const hasMovedOn = stepId !== openStepId()
      first = undefined
      // Other words than those of the first try are meant for the next step.
      if (!hasMovedOn || answer.remark === remark) answer.remark = ''
      reload()
      if (hasMovedOn) await tell(`刚才没有收到回复，其实${msg}。现在是下一步，请查看后再操作`)
      // The same approver's next step looks much the same: without a word, people would tap again.
      else toast(msg)
    },
  })

  async function decide(chosen: Decision) {
    decision = chosen
    first ??= { stepId: openStepId(), remark: answer.remark }
    try {
      await save()
    } catch (error) {
      // Without a reply, the page is refreshed by itself.
      if (!(error instanceof HandledError && error.reason === 'network')) {
        first = undefined
        reload()
      }
      throw error
    }
  }
  return { answer, decide }
}
