/*
 * Inserts a team with its product's starting settings, then adds its administrator as a member and
 * any first records that the product needs.
 */
import { newTeamSettings, products, type ProductId } from '../../products'
import type { Database } from '../database'
import { productWork } from '../products'
import { addMember } from './members'
import { randomTeamId } from '../randomIds'
import { team } from '../tables/teams'

interface NewTeam {
  projectId: ProductId
  teamName: string
  coId?: string
  adminId: string
}

export async function startTeam(db: Database, values: NewTeam, adminName: string) {
  const settings = newTeamSettings(products[values.projectId]!)
  const [started] = await db
    .insert(team)
    .values({ ...values, teamId: randomTeamId(), settings })
    .returning()
  // Without a role, the row gets the product's ordinary one: the team's adminId is what marks the
  // administrator.
  await addMember(db, started!, { userId: values.adminId, userName: adminName })
  await productWork[values.projectId]?.addFirstRecords?.(db, started!.teamId)
  return started!
}
