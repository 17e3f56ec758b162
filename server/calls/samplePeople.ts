import { not, or, sql, type SQLWrapper } from 'drizzle-orm'
import { samplePeople } from '../demo/shared/people'
import { settings } from '../settings'
import { accountLogin } from '../tables/people'

/** SQL condition: the user id belongs to the demo account or another sample person, whom any visitor can sign in as. */
export const isSamplePerson = (userId: SQLWrapper) =>
  sql<boolean>`${userId} in (
    select user_id from ${accountLogin}
    where provider = 'wechat' and subject in ${samplePeople.map(({ subject }) => subject)}
    union all select ${settings.demo.userId}::bigint)`

/**
 * SQL condition: a team is open to this person. Sample people only reach teams whose administrator is a sample person
 * too, or every visitor would read what a real company writes.
 */
export const isWithinDemoLimits = (userId: SQLWrapper, ownerId: SQLWrapper) =>
  sql<boolean>`${or(not(isSamplePerson(userId)), isSamplePerson(ownerId))}`

export const demoAccountRefusal = '演示帐号只能用于示例公司，请用微信登录'
