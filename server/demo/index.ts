import { eq, or } from 'drizzle-orm'
import { offeredProducts, products } from '../../products'
import type { Product, ProductId } from '../../products/types'
import { titleWithoutBrand } from '../../rules/titleWithoutBrand'
import type { Database } from '../database'
import { addMember } from '../domain/members'
import { startTeam } from '../domain/newTeam'
import { findOrCreateByWeChat, storeAvatar } from '../domain/people'
import { usesDiskStorage } from '../external/diskStorage'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { company, teamMember } from '../tables/teams'
import { drawPortraits } from './shared/portraits'
import { samplePeople, type SampleUserIds, type SamplePersonKey } from './shared/people'

type AddSampleRecords = (db: Database, teamId: string, people: SampleUserIds) => Promise<unknown>
const files = import.meta.glob<AddSampleRecords>(['./*.ts', '!./index.ts'], {
  eager: true,
  import: 'addSampleRecords',
})

/** Functions that add sample records, by product id: the one for "crm" is `addSampleRecords` in crm.ts. */
const sampleRecords: Readonly<Partial<Record<ProductId, AddSampleRecords>>> = Object.fromEntries(
  Object.entries(files).map(([file, add]) => [file.replace(/^\.\/|\.ts$/g, ''), add]),
)

/** Products that are hidden on the demo account's home at first, to show how hiding works. */
const hiddenAtFirst = ['salary', 'check', 'lend']

/** Products that the second company uses. Its teams are as a new customer gets them. */
const justBegun = ['cash', 'proj'] as const

/** Products in which the accountant has the same role as the supervisor. */
const ofFinance = ['cash', 'salary']

const colleagues: SamplePersonKey[] = ['zhao', 'sun', 'zhou', 'wu', 'ayi']

type Company = typeof company.$inferSelect

/**
 * Adds the sample people and their two companies when the server first starts with the demo switched on. One company
 * uses every product, the other has just begun.
 */
export async function addDemoCompanies(db: Database) {
  if (!settings.demo.isOpen) return
  const isThere = or(eq(accountLogin.userId, settings.demo.userId), eq(accountLogin.subject, 'lin'))
  if (await db.$count(accountLogin, isThere)) return

  const people = await addPeople(db)
  const [bakery, workshop] = await db
    .insert(company)
    .values([
      { coName: '小满烘焙坊', ownerId: people.lin },
      { coName: '白露木作工坊', ownerId: people.lin },
    ])
    .returning()

  const broughtHere = Object.values(products).filter(({ group }) => !group)
  for (const [sort, product] of [...offeredProducts, ...broughtHere].entries()) {
    const { teamId } = await addTeam(db, people, bakery!, product, sort)
    await sampleRecords[product.projectId]?.(db, teamId, people)
  }
  for (const projectId of justBegun) await addTeam(db, people, workshop!, products[projectId])
}

async function addTeam(db: Database, people: SampleUserIds, owner: Company, product: Product, sort = 0) {
  const { projectId } = product
  const teamName = owner.coName.slice(0, 2) + titleWithoutBrand(product.title)
  const started = await startTeam(db, { projectId, teamName, coId: owner.coId, adminId: people.lin }, '林小满')
  const ifHidden = hiddenAtFirst.includes(projectId) ? 'Y' : 'N'
  await db.update(teamMember).set({ ifHidden }).where(eq(teamMember.teamId, started.teamId))
  for (const { subject, userName, groupName } of samplePeople.filter(({ subject }) => colleagues.includes(subject))) {
    const isInCharge = subject === 'zhao' || (subject === 'wu' && ofFinance.includes(projectId))
    const role = isInCharge ? product.roles[0] : undefined
    await addMember(db, started, { userId: people[subject], userName, role, groupName })
  }
  await db.update(teamMember).set({ sort }).where(eq(teamMember.teamId, started.teamId))
  return started
}

async function addPeople(db: Database) {
  await db
    .insert(account)
    .values({ userId: settings.demo.userId, userName: '林小满', yjm: 'LXM', mobile: '13800000000' })
  await db.insert(accountLogin).values({ provider: 'wechat', subject: 'lin', userId: settings.demo.userId })
  const people = {} as SampleUserIds
  for (const { subject, userName } of samplePeople) {
    const person = { openId: subject, unionId: subject, userName, avatarUrl: '', isNewcomerWelcome: true }
    // Everybody except the newcomer counts as invited by the demo account, so that its list of invited people has
    // entries.
    people[subject] = await findOrCreateByWeChat(db, person, subject === 'new' ? undefined : settings.demo.userId)
  }
  // Pictures are left out if they would go to external storage: uploading them would delay the first start.
  if (!usesDiskStorage()) return people
  for (const { who, picture } of await drawPortraits())
    await db
      .update(account)
      .set(await storeAvatar(picture))
      .where(eq(account.userId, people[who]))
  return people
}
