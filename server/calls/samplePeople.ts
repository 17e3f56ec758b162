import { sql, type SQLWrapper } from 'drizzle-orm'
import { samplePeople } from '../demo/shared/people'
import { settings } from '../settings'
import { accountLogin } from '../tables/people'

/** SQL condition: the user id belongs to the demo account or another sample person, whom any visitor can sign in as. */
export const isSamplePerson = (userId: SQLWrapper) =>
  sql<boolean>`${userId} in (
    select user_id from ${accountLogin}
    where provider = 'wechat' and subject in ${samplePeople.map(({ subject }) => subject)}
    union all select ${settings.demo.userId}::bigint)`
