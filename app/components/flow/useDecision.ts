import { reactive } from 'vue'
import { toast } from '@/app/shell/busy'
import { tell } from '@/app/shell/dialogs'
import { HandledError } from '@/app/shell/handledError'
import { useFrame } from '@/app/shell/page'
import { formIds, type UnansweredAttempts } from '@/app/utils/form/formIds'
import { getValue, setValue } from '@/app/utils/localstore'
import { useSave } from '@/app/utils/useSave'

interface DecisionInput {
  stepId?: string
  remark: string
  signFileId: string
  formId: string
}

/** A decision that was sent, with its form ids, by which the server recognizes repeats (utils/form/formIds.ts). */
type Attempt = Omit<DecisionInput, 'formId'> & { sentAs?: UnansweredAttempts['sentAs'] }

/**
 * Sends an approver's decision on the open step, then runs `reload`. If the reply is lost, the next tap repeats the
 * first attempt, so that it never decides a later step that the approver hasn't seen.
 */
export function useDecision<Decision extends string>(
  applicationId: string,
  openStepId: () => string | undefined,
  send: (decision: Decision, answer: DecisionInput) => Promise<{ msg: string }>,
  reload: () => unknown,
) {
  const teamId = useFrame().page.query.teamId ?? ''
  const unanswered = () => getValue<Record<string, Attempt>>(teamId, 'unansweredDecisions') ?? {}
  /** The first attempt, until a reply shows whether it was saved. The device stores it in case the app is restarted. */
  let first: Attempt | undefined = unanswered()[applicationId]
  const answer = reactive({ remark: first?.remark ?? '', signFileId: first?.signFileId ?? '' })
  const ids = formIds(first)
  let decision: Decision

  function storeFirst(attempt?: Attempt) {
    first = attempt
    setValue(teamId, 'unansweredDecisions', { ...unanswered(), [applicationId]: attempt })
  }

  const { save } = useSave(
    (form) => {
      storeFirst({ ...first!, sentAs: ids.unanswered.sentAs })
      return send(decision, { ...answer, ...form, stepId: first!.stepId })
    },
    {
      ids,
      createsNothing: true,
      about: () => first?.stepId ?? '',
      async then({ msg }) {
        const { stepId, remark } = first!
        const hasMovedOn = stepId !== openStepId()
        storeFirst()
        // Clear the remark, unless the page shows the next step by now and the remark was changed: then it is meant for
        // that step.
        if (!hasMovedOn || answer.remark === remark) answer.remark = ''
        reload()
        if (hasMovedOn) await tell(`刚才网络中断，但上一步${msg}。现在是下一步，请查看后再操作`)
        // Without this message, people would tap again: their next step looks much like the one they have just
        // approved.
        else toast(msg)
      },
    },
  )

  async function decide(chosen: Decision) {
    decision = chosen
    first ??= { stepId: openStepId(), ...answer }
    try {
      await save()
    } catch (error) {
      // If the reply was lost, keeps `first`: the next tap must repeat this attempt.
      if (!(error instanceof HandledError && error.reason === 'network')) {
        storeFirst()
        reload()
      }
      throw error
    }
  }
  return { answer, decide }
}
