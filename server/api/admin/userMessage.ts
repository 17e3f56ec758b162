import { and, asc, desc, eq, sql } from 'drizzle-orm'
import { products } from '../../../products'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { serverStaff } from '../../calls/guards'
import { orEmpty } from '../../database/sqlText'
import { account, accountLogin } from '../../tables/people'
import { serviceMessage } from '../../tables/portal'

/** Messages to customer service: the latest one of each person about each product, newest first. */
export const getList = query(serverStaff, fields.paging, async ({ db }, { page, rows }) => {
  const last = db
    .selectDistinctOn([serviceMessage.userOpenId, serviceMessage.projectId])
    .from(serviceMessage)
    .orderBy(
      serviceMessage.userOpenId,
      serviceMessage.projectId,
      desc(serviceMessage.at),
      desc(serviceMessage.messageId),
    )
    .as('last')
  const list = await db
    .select({
      userOpenId: last.userOpenId,
      // WeChat sends an id instead of a name. The name is known if the person has signed in with WeChat.
      userName: sql<string>`coalesce(${account.userName}, '微信用户')`,
      avatarUrl: orEmpty(account.smallAvatarUrl),
      projectId: last.projectId,
      lastDate: last.at,
      lastContent: last.content,
    })
    .from(last)
    .leftJoin(accountLogin, and(eq(accountLogin.provider, 'wechat'), eq(accountLogin.subject, last.userOpenId)))
    .leftJoin(account, eq(account.userId, accountLogin.userId))
    .orderBy(desc(last.at), last.userOpenId)
    .limit(rows)
    .offset((page - 1) * rows)
  return { list: list.map((row) => ({ ...row, projectName: products[row.projectId]?.title ?? row.projectId })) }
})

/** Messages from a person about a product, oldest first. */
export const getInfo = query(
  serverStaff,
  { userOpenId: fields.requiredText('用户'), projectId: fields.productId },
  ({ db }, { userOpenId, projectId }) =>
    db
      .select({ messageId: serviceMessage.messageId, content: serviceMessage.content, at: serviceMessage.at })
      .from(serviceMessage)
      .where(and(eq(serviceMessage.userOpenId, userOpenId), eq(serviceMessage.projectId, projectId)))
      .orderBy(asc(serviceMessage.at), asc(serviceMessage.messageId)),
)
