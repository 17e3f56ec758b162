import { eq } from 'drizzle-orm'
import type { Database } from '../../database'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { serverStaff } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { account } from '../../tables/people'
import { company } from '../../tables/teams'

async function findPerson(db: Database, userId: string) {
  const [person] = await db.select({ userName: account.userName }).from(account).where(eq(account.userId, userId))
  return person ?? refuse('没有这个用户，请核对用户ID')
}

/** Name of a company's future owner, so that staff notice a mistyped id before they create the company. */
export const getOwner = query(serverStaff, { userId: fields.id }, ({ db }, { userId }) => findPerson(db, userId))

/** Creates a company for its owner, who can add new teams to it from then on. */
export const create = command(
  serverStaff,
  { coName: fields.requiredText('公司名称', 50), ownerId: fields.id },
  async ({ db }, { coName, ownerId }) => {
    await findPerson(db, ownerId)
    const [created] = await db.insert(company).values({ coName, ownerId }).returning({ coId: company.coId })
    return saved(created!, '公司已创建')
  },
)
