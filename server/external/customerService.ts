import dayjs from 'dayjs'
import { Hono } from 'hono'
import { createHash } from 'node:crypto'
import type { UseDatabase } from '../calls/queues'
import { settings } from '../settings'
import { serviceMessage } from '../tables/portal'

interface Message {
  /** The "original id" of the mini program in which the person has written to customer service. */
  ToUserName: string
  /** The person's open id in that mini program. */
  FromUserName: string
  /** Unix time, in seconds. */
  CreateTime: number
  MsgId: string
  MsgType: string
  Content?: string
}

const otherKinds: Record<string, string> = { image: '[图片]', miniprogrampage: '[小程序卡片]' }

/**
 * WeChat's "original id" of a mini program, such as "gh_0123456789ab", by which the app opens and shares it; "" if
 * there is none. `name` is a product's id or another name in WECHAT_MINI_PROGRAMS, such as "jxcbuyer".
 */
export function miniProgramOriginalIdOf(name: string) {
  const { miniPrograms } = settings.customerService
  return Object.keys(miniPrograms).find((wxappOriId) => miniPrograms[wxappOriId] === name) ?? ''
}

/** Reads `MsgId` as text: it has more digits than a JavaScript number can hold. */
const readMessage = (body: string) => JSON.parse(body.replace(/("MsgId"\s*:\s*)(\d+)/, '$1"$2"')) as Message

/** Receives from WeChat what people write to the customer service of a product's mini program, and stores it. */
export function customerServiceRoutes(useDatabase: UseDatabase) {
  const { token, miniPrograms } = settings.customerService
  const service = new Hono()

  service.use('/wechat/messages', async (context, next) => {
    const { signature, timestamp = '', nonce = '' } = context.req.query()
    const expected = createHash('sha1').update([token, timestamp, nonce].sort().join('')).digest('hex')
    if (!token || signature !== expected) return context.text('', 403)
    await next()
  })

  /**
   * When the operator enters this address in the mini program's settings, WeChat checks it by a request that must
   * return `echostr`.
   */
  service.get('/wechat/messages', (context) => context.text(context.req.query('echostr') ?? ''))

  service.post('/wechat/messages', async (context) => {
    const message = readMessage(await context.req.text())
    const content = message.MsgType === 'text' ? message.Content : otherKinds[message.MsgType]
    const projectId = miniPrograms[message.ToUserName]
    if (content && projectId) {
      const at = dayjs.unix(message.CreateTime).format('YYYY-MM-DD HH:mm:ss')
      // WeChat sends a message again if our reply was lost: store it only once.
      const stored = { messageId: message.MsgId, userOpenId: message.FromUserName, projectId, content, at }
      await useDatabase(context, (db) => db.insert(serviceMessage).values(stored).onConflictDoNothing())
    }
    return context.text('success')
  })
  return service
}
