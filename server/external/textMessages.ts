import { refuse } from '../calls/refusal'
import { settings } from '../settings'
import { NoAnswer, postSigned } from './signedPost'
import { mayStandIn, simulateSending } from './standIns'
import { logFailure } from '../log'

/** Whether text messages reach people: through the gateway or, on a trial server, on the page /outside of this machine. */
export const canSendTextMessages = (isLocalRequest: boolean) =>
  !!settings.textMessages.address || (isLocalRequest && mayStandIn())

/** Sends a text message, and returns a confirmation to show to the person. Refuses the API call if that fails. */
export async function sendTextMessage(mobile: string, text: string, isLocalRequest: boolean) {
  if (!canSendTextMessages(isLocalRequest)) refuse('服务器尚未设置短信服务')
  const gateway = settings.textMessages
  if (!gateway.address) {
    simulateSending('短信', mobile, text)
    return '短信在本机的 /outside 页面上'
  }
  try {
    await postSigned(gateway, { mobile, text })
    return '短信已发出'
  } catch (error) {
    logFailure('text message not sent; check TEXT_MESSAGE_URL and TEXT_MESSAGE_SECRET', error)
    return error instanceof NoAnswer ? '短信可能已发出，请稍等' : refuse('短信发送失败，请稍后再试')
  }
}
