import { tell } from '@/app/shell/dialogs'
import { HandledError } from '@/app/utils/request'

/** Passes on a reply meant for payroll managers. If the server refuses it, says so and rethrows. */
export const tellIfForbidden = <Reply>(reply: Promise<Reply>) =>
  reply.catch((error) => {
    if (error instanceof HandledError && error.reason === 'noPermit') {
      error.isTold = true
      tell('您无权查看')
    }
    throw error
  })
