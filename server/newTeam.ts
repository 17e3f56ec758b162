/*
 * Creates a team in a fixed order: the row itself with a fresh random id and its product's
 * settings, then its administrator as a member, then the product's first records. Both later steps
 * use the row that the insert returns.
 */
import { newTeamSettings, products, type ProjectId } from '../products'
import type { Database } from './database'
import { addMember } from './members'
import { randomTeamId } from './randomIds'
import { team } from './tables/teams'

/** What a new team of a product starts with, by the product's file in newTeams/. */
const firstRecords = import.meta.glob<(db: Database, teamId: string) => Promise<unknown>>('./newTeams/*.ts', {
  eager: true,
  import: 'default',
})

interface NewTeam {
  projectId: ProjectId
  teamName: string
  coId?: string
  adminId: string
}

export async function startTeam(db: Database, values: NewTeam, userName: string) {
  const settings = newTeamSettings(products[values.projectId]!)
  const [started] = await db
    .insert(team)
    .values({ ...values, teamId: randomTeamId(), settings })
    .returning()
  await addMember(db, started!, { userId: values.adminId, userName })
  // A product without a file in newTeams/ has no entry here, so `?.` skips the call.
  await firstRecords[`./newTeams/${values.projectId}.ts`]?.(db, started!.teamId)
  return started!
}
