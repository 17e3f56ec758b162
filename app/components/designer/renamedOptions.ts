import { chooseWithQuestion } from '@/app/shell/choose'
import { HandledError } from '@/app/shell/handledError'
import { cancelSave } from '@/app/shell/page'

interface Answer {
  question: string
  isRenamed: boolean
}
interface Reply {
  msg: string
  obj: object | null
}

/**
 * Returns a function that sends a form's design. If options were replaced, the server may ask whether they were only
 * renamed: the function then throws, and the person is asked. After the answer, `saveAgain` must send the design again.
 */
export function designSender(saveAgain: () => Promise<void>) {
  let answers: Answer[] = []

  async function ask(questions: readonly string[]) {
    for (const question of questions) {
      const action = await chooseWithQuestion(question, '改名，已有记录一起改', '换成新选项，已有记录不变')
      if (!action) return forgetAnswers()
      answers.push({ question, isRenamed: action === '改名，已有记录一起改' })
    }
    await saveAgain()
  }

  const forgetAnswers = () => void (answers = [])

  return async function send<Sent extends Reply>(request: (answers: Answer[]) => Promise<Sent>) {
    const reply = await request(answers).catch((error) => {
      // The server has refused the design, perhaps because of the person's answers: ask again at the next try.
      if (error instanceof HandledError && error.reason === 'error') forgetAnswers()
      throw error
    })
    if (!reply.obj || !('questions' in reply.obj)) return reply
    void ask(reply.obj.questions as string[])
    cancelSave()
  }
}
