import { eq } from 'drizzle-orm'
import { offeredProducts, products } from '../../products'
import { shortTitle } from '../../rules/shortTitle'
import type { Database } from '../database'
import { addMember } from '../subjects/members'
import { startTeam } from '../subjects/newTeam'
import { findOrCreateByWeChat } from '../subjects/people'
import { productWork } from '../products'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { company, teamMember } from '../tables/teams'
import { samplePeople, type SamplePeople, type SamplePerson } from './people'

/** Products that start hidden on the demo account's home, so that the home shows how hiding works. */
const hiddenAtFirst = ['salary', 'check', 'lend']

/** On the first start: two companies with a team of each product, so that everything can be tried at once. */
export async function addDemoCompany(db: Database) {
  const [anybody] = await db.select({ userId: account.userId }).from(account).limit(1)
  if (anybody || !settings.demoUserId) return

  const people = await addPeople(db)
  const [bakery, workshop] = await db
    .insert(company)
    .values([
      { coName: '小满烘焙坊', ownerId: people.lin },
      { coName: '白露木作工坊', ownerId: people.lin },
    ])
    .returning()

  const colleagues: SamplePerson[] = ['zhao', 'sun', 'zhou', 'wu']
  const broughtHere = Object.values(products).filter(({ group }) => !group)
  for (const [place, product] of [...offeredProducts, ...broughtHere].entries()) {
    const owner = place % 3 === 2 ? workshop! : bakery!
    const teamName = owner.coName.slice(0, 2) + shortTitle(product.title)
    const { projectId } = product
    const started = await startTeam(db, { projectId, teamName, coId: owner.coId, adminId: people.lin }, '林小满')
    await db
      .update(teamMember)
      .set({ sort: place, ifHidden: hiddenAtFirst.includes(projectId) ? 'Y' : 'N' })
      .where(eq(teamMember.teamId, started.teamId))
    for (const { subject, userName, groupName } of samplePeople.filter(({ subject }) => colleagues.includes(subject))) {
      const role = subject === 'zhao' ? product.roles[0] : undefined
      await addMember(db, started, { userId: people[subject], userName, role, groupName })
    }
    await productWork[projectId]?.addSampleRecords?.(db, started.teamId, people)
  }
}

async function addPeople(db: Database) {
  await db
    .insert(account)
    .values({ userId: settings.demoUserId, userName: '林小满', yjm: 'LXM', mobile: '13800000000' })
  await db.insert(accountLogin).values({ provider: 'wechat', subject: 'lin', userId: settings.demoUserId })
  const people = {} as SamplePeople
  for (const { subject, userName } of samplePeople) {
    const person = { openId: subject, unionId: subject, userName, avatarUrl: '', isNewcomerWelcome: true }
    // The others have come through a card of the demo account's.
    people[subject] = await findOrCreateByWeChat(db, person, subject === 'new' ? undefined : settings.demoUserId)
  }
  return people
}
