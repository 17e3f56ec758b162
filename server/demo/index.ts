import { newMemberPermits, newTeamSettings, ordinaryRole, products, shortTitle } from '../../products'
import type { Database } from '../database'
import { findOrCreateByWeChat, initialsOf } from '../people'
import { randomTeamId } from '../randomIds'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { company, team, teamMember } from '../tables/teams'
import { samplePeople, type SamplePerson } from './people'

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
  for (const [place, product] of Object.values(products).entries()) {
    const owner = place % 3 === 2 ? workshop! : bakery!
    const ordinary = ordinaryRole(product)
    const teamId = randomTeamId()
    await db.insert(team).values({
      teamId,
      coId: owner.coId,
      projectId: product.projectId,
      teamName: owner.coName.slice(0, 2) + shortTitle(product.title),
      adminId: people.lin,
      settings: newTeamSettings(product),
    })
    await db.insert(teamMember).values([
      {
        teamId,
        userId: people.lin,
        userName: '林小满',
        yjm: 'LXM',
        role: ordinary,
        sort: place,
        ifHidden: hiddenAtFirst.includes(product.projectId) ? 'Y' : 'N',
      },
      ...colleagues.map((person) => {
        const userName = samplePeople.find(({ subject }) => subject === person)!.userName
        const role = person === 'zhao' ? product.roles[0] : ordinary
        const permitActs = [...newMemberPermits(product, role)]
        return { teamId, userId: people[person], userName, yjm: initialsOf(userName), role, permitActs }
      }),
    ])
  }
}

async function addPeople(db: Database) {
  await db
    .insert(account)
    .values({ userId: settings.demoUserId, userName: '林小满', yjm: 'LXM', mobile: '13800000000' })
  await db.insert(accountLogin).values({ provider: 'wechat', subject: 'lin', userId: settings.demoUserId })
  const people = {} as Record<SamplePerson, string>
  for (const { subject, userName } of samplePeople) {
    people[subject] = await findOrCreateByWeChat(db, {
      openId: subject,
      unionId: subject,
      userName,
      avatarUrl: '',
      isNewcomerWelcome: true,
    })
  }
  return people
}
