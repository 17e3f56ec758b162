import { tell } from '@/app/shell/dialogs'
import { HandledError } from '@/app/shell/handledError'

/** Returns the reply. If only payroll managers may see it, tells the person so and rethrows the error. */
export const withForbiddenMessage = <Reply>(reply: Promise<Reply>) =>
  reply.catch((error) => {
    if (error instanceof HandledError && error.reason === 'noPermit') {
      error.isTold = true
      tell('您无权查看')
    }
    throw error
  })
