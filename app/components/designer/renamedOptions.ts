import { chooseFor } from '@/app/shell/choose'
import { HandledError } from '@/app/utils/request'

interface Answer {
  question: string
  isRenamed: boolean
}
interface Reply {
  msg: string
  obj: object | null
}

/**
 * Sends a design where records may hold options that were written over: asks whether these have only got another name, and
 * lets the form be saved again with the answers. Who changes their mind goes on designing, and is asked anew, as is whoever
 * the server has refused: it might accept another answer.
 */
export function askingWhichRenamed(saveAgain: () => Promise<void>) {
  let answers: Answer[] = []

  async function ask(questions: readonly string[]) {
    for (const question of questions) {
      const act = await chooseFor(question, '改名，已有记录一起改', '换成新选项，已有记录不变')
      if (!act) return forgetAnswers()
      answers.push({ question, isRenamed: act === '改名，已有记录一起改' })
    }
    await saveAgain()
  }

  const forgetAnswers = () => void (answers = [])

  return async function send<Sent extends Reply>(request: (answers: Answer[]) => Promise<Sent>) {
    const reply = await request(answers).catch((error) => {
      if (error instanceof HandledError && error.reason === 'error') forgetAnswers()
      throw error
    })
    if (!reply.obj || !('questions' in reply.obj)) return reply
    void ask(reply.obj.questions as string[])
    throw Object.assign(new HandledError('asked', reply.msg), { isTold: true })
  }
}
