import { eq } from 'drizzle-orm'
import { randomBytes } from 'node:crypto'
import { rmSync } from 'node:fs'
import { afterAll, inject, vi } from 'vitest'
import { createDatabase, dropDatabase } from '../../scripts/postgres.mjs'
import { openServerData } from '../data'
import type { Database } from '../database'
import { samplePeople, type SamplePersonKey } from '../demo/shared/people'
import { createServer } from '../calls/http'
import { sessionCookieName } from '../calls/sessionCookie'
import { addSampleTeams, sampleTime } from './sampleCalls'
import { session } from '../tables/people'
import { codeOfSamplePerson } from '../external/standIns'
import { settings } from '../settings'
import { copySamples } from './samples'
import { failOnSelfComparisons } from './selfComparisons'

type Reply = { state: string; msg: string; obj: any; [beside: string]: any }

/** Sends a request as one person, and returns the reply. */
export type Caller = ((path: string, body?: object) => Promise<Reply>) & { userId: string; session: string }

const untouchedSettings = structuredClone(settings)

/**
 * The whole server with the sample company, in a database and a data folder of its own. Closes itself after the file's
 * tests, and then sets back the settings, which tests may change.
 */
export async function openTestServer() {
  failOnSelfComparisons()
  const { folder, areThere } = copySamples()
  settings.dataFolder = folder
  const { postgres } = inject('samples')
  const name = `test_${randomBytes(6).toString('hex')}`
  const url = postgres ? await createDatabase(postgres, name, areThere ? 'samples' : undefined) : ''
  const data = await openServerData({ url, folder })
  const server = createServer(data)

  const post = async (path: string, body: object, session = '') => {
    const headers = { 'content-type': 'application/json', host: 'localhost', cookie: `${sessionCookieName}=${session}` }
    const response = await server.request(path, { method: 'POST', headers, body: JSON.stringify(body) })
    return response.status === 200
      ? ((await response.json()) as Reply)
      : { state: `HTTP ${response.status}`, msg: '', obj: null }
  }
  const callerWith = (session: string, userId: string): Caller =>
    Object.assign((path: string, body: object = {}) => post(path, body, session), { userId, session })

  afterAll(async () => {
    await data.close()
    if (postgres) await dropDatabase(postgres, name)
    rmSync(folder, { recursive: true })
    Object.assign(settings, structuredClone(untouchedSettings))
  })
  return {
    db: data.db as Database,
    server,
    stranger: callerWith('', ''),
    /** Signs one of the sample people in: 'lin' owns every sample team. */
    async signIn(person: SamplePersonKey) {
      const code = codeOfSamplePerson(samplePeople.find(({ subject }) => subject === person)!.subject)
      const { sessionId, obj, msg } = await post('/center/login/tryLoginByAppUserInfo', { code })
      if (!obj) throw new Error(msg)
      // The session mustn't expire when a test turns the clock by years, which the embedded database follows.
      await data.db.update(session).set({ seenAt: '2100-01-01 00:00:00' }).where(eq(session.userId, obj.userId))
      return callerWith(sessionId, obj.userId)
    },
  }
}

/** The sample company's team of a product. */
export async function teamIdOfProduct(caller: Caller, projectId: string): Promise<string> {
  const { obj } = await caller('/center/userTeam/getJoinedTeamListByCo2')
  const teams = obj.flatMap((company: { teamList: object[] }) => company.teamList)
  return teams.find((team: { projectId: string }) => team.projectId === projectId).teamId
}

/**
 * Opens a server for all tests of a file, signs the sample people in, and finds the sample company's team of this
 * product. Its administrator is 林小满 (`lin`).
 */
export async function openSampleTeam(projectId: string) {
  const testServer = await openTestServer()
  const { signIn } = testServer
  const [lin, zhao, sun, zhou, wu] = [
    await signIn('lin'),
    await signIn('zhao'),
    await signIn('sun'),
    await signIn('zhou'),
    await signIn('wu'),
  ]
  return {
    testServer,
    lin,
    zhao,
    sun,
    zhou,
    wu,
    outsider: await signIn('new'),
    teamId: await teamIdOfProduct(lin, projectId),
  }
}

/** Opens a server with a sample team of every product, sets the clock to `sampleTime`, and returns the database. */
export async function openDatabaseWithSampleTeams() {
  const testServer = await openTestServer()
  vi.useFakeTimers({ toFake: ['Date'], now: sampleTime })
  afterAll(() => void vi.useRealTimers())
  await addSampleTeams(testServer.db)
  return testServer.db
}
