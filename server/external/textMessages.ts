import { refuse } from '../calls/refusal'
import { settings } from '../settings'
import { postSigned } from './signedPost'
import { mayStandIn, simulateSending } from './standIns'
import { logFailure } from '../log'

/** Sends a text message, and returns a confirmation to show to the person. Refuses the API call if that fails. */
export async function sendTextMessage(mobile: string, text: string, isLocalRequest: boolean) {
  const gateway = settings.textMessages
  if (!gateway.address) {
    if (!isLocalRequest || !mayStandIn()) refuse('服务器尚未设置短信服务')
    simulateSending('短信', mobile, text)
    return '短信在本机的 /outside 页面上'
  }
  await postSigned(gateway, { mobile, text }).catch((error) => {
    logFailure('text message not sent; check TEXT_MESSAGE_URL and TEXT_MESSAGE_SECRET', error)
    refuse('短信发送失败，请稍后再试')
  })
  return '短信已发出'
}
