import type { Phone } from './app'

type Row = Record<string, unknown>
type Team = Record<'projectId' | 'teamId' | 'teamName', string>
type Ask = (path: string) => Promise<{ obj: { teamList: Team[] }[] }>

/** Returns the teams of the person whose session `ask` uses. */
export async function findJoinedTeams(ask: Ask) {
  const { obj: companies } = await ask('/center/userTeam/getJoinedTeamListByCo2')
  return companies.flatMap(({ teamList }) => teamList)
}

/** Returns the first object in a reply, at any depth, for which `isWanted` is true. */
function findRow(reply: unknown, isWanted: (row: Row) => boolean): Row | undefined {
  if (!reply || typeof reply !== 'object') return undefined
  if (isWanted(reply as Row)) return reply as Row
  for (const part of Object.values(reply)) {
    const found = findRow(part, isWanted)
    if (found) return found
  }
}

export type Samples = Awaited<ReturnType<typeof openSamples>>

/**
 * Returns functions that find records of the sample company, with the rights of the person who is signed in on this
 * phone.
 */
export async function openSamples({ page }: Phone) {
  /** Sends a POST request with this phone's session, but not through the app, and returns the parsed reply. */
  const ask = async (path: string, data: object = {}) => {
    const reply = await page.request.post(path, { data, maxRetries: 10 })
    return reply.ok() ? reply.json() : {}
  }
  const teams = await findJoinedTeams(ask)
  const teamOf = (product: string) => teams.find(({ projectId }) => projectId === product)?.teamId ?? ''

  async function findIn(product: string, list: string, isWanted: (row: Row) => boolean, asked = {}) {
    const body = { teamId: teamOf(product), page: 1, rows: 100, ...asked }
    return findRow(await ask(list.startsWith('/') ? list : `/${product}/${list}`, body), isWanted)
  }

  return {
    ask,
    teamOf,
    /**
     * Finds the first row in the reply of a list endpoint, such as "cus/getList", that has the id `idName` and the
     * values in `which`.
     */
    find: (product: string, list: string, idName: string, which: object = {}) =>
      findIn(
        product,
        list,
        (row) => !!row[idName] && Object.entries(which).every(([name, value]) => row[name] === value),
      ),
    /** Returns all ids in the first record of a list, except `teamId`; an empty object if there is no such record. */
    async ids(product: string, list: string, asked: object = {}) {
      const idsOf = (row: Row) => Object.entries(row).filter(([name, value]) => /(?<!^team)Id$/.test(name) && value)
      const found = await findIn(product, list, (row) => idsOf(row).length > 0, asked)
      return Object.fromEntries(idsOf(found ?? {}).map(([name, id]) => [name, String(id)]))
    },
  }
}
