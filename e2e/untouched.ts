import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'

/**
 * The pages on which people write, by product: for something new and, where an id is named, for a record of the sample
 * team. That is found in the section's `getList`, or in the list that is named beside the address.
 */
type Editors = Record<string, (string | [address: string, list: string, which?: object])[]>

let app: Awaited<ReturnType<typeof startApp>>
let lin: Phone
let teams: { projectId: string; teamId: string }[]
beforeAll(async () => {
  app = await startApp()
  lin = await app.phone()
  await lin.signIn()
  const { obj: companies } = await ask('/center/userTeam/getJoinedTeamListByCo2')
  teams = companies.flatMap(({ teamList }: { teamList: object[] }) => teamList)
})

const ask = async (path: string, data: object = {}) => (await lin.page.request.post(path, { data })).json()

type Row = Record<string, unknown>
/** Wherever in a reply it stands. */
function findRow(reply: unknown, wanted: (row: Row) => boolean): Row | undefined {
  if (!reply || typeof reply !== 'object') return undefined
  if (wanted(reply as Row)) return reply as Row
  for (const part of Object.values(reply)) {
    const found = findRow(part, wanted)
    if (found) return found
  }
}

async function nameRecord(product: string, teamId: string, [address, list, which = {}]: [string, string, object?]) {
  const idName = /\w+Id$/.exec(address)?.[0]
  if (!idName) return address
  const { obj } = await ask(`/${product}/${list}`, { teamId, page: 1, rows: 100 })
  const isWanted = (row: Row) => idName in row && Object.entries(which).every(([name, value]) => row[name] === value)
  const found = findRow(obj, isWanted)
  if (!found) throw new Error(`There is no sample record for ${address}`)
  return `${address}=${found[idName]}`
}

export function leavesUnasked(editors: Editors) {
  test.each(Object.keys(editors))(
    'whoever opens an editor of %s and touches nothing leaves unasked',
    async (product) => {
      const teamId = teams.find(({ projectId }) => projectId === product)?.teamId ?? ''
      const asks = async (editor: Editors[string][number]) => {
        const [address, list, which] = typeof editor === 'string' ? [editor, `${editor.split('/')[0]}/getList`] : editor
        const named = await nameRecord(product, teamId, [address, list, which])
        const phone = phoneWith(await lin.page.context().newPage())
        await phone.open(`/${product}/${named}${named.includes('?') ? '&' : '?'}teamId=${teamId}`)
        await phone.page.waitForLoadState('networkidle')
        const page = phone.page.locator('.page:not(.under)')
        await page.locator('input, textarea, .van-button').first().waitFor()
        await page.getByLabel('返回').click()
        const asked = phone.page.getByRole('dialog').filter({ hasText: '还没有保存' })
        const left = phone.page.waitForURL('**/office/home/main*').then(() => false)
        const isAsked = await Promise.race([left, asked.waitFor().then(() => true)])
        await phone.page.close()
        return isAsked ? [address] : []
      }
      expect((await Promise.all(editors[product]!.map(asks))).flat()).toEqual([])
    },
  )
}
