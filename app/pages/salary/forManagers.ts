import { tell } from '@/app/shell/dialogs'
import { HandledError } from '@/app/utils/request'

/** What only those get who manage the payrolls; others are told so. */
export const forManagers = <Reply>(reply: Promise<Reply>) =>
  reply.catch((error) => {
    if (error instanceof HandledError && error.reason === 'noPermit') {
      error.isTold = true
      tell('您无权查看')
    }
    throw error
  })
