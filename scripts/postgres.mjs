import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chownSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { freePort } from './freePort.mjs'

/** Starts a temporary PostgreSQL server for tests. Its data is deleted when it stops. */
export async function startPostgres(programs) {
  const folder = mkdtempSync(join(tmpdir(), 'dizi-postgres-'))
  const who = process.getuid() === 0 ? ownerOfPostgres() : {}
  if (who.uid) chownSync(folder, who.uid, who.gid)
  const data = join(folder, 'data')
  execFileSync(
    join(programs, 'initdb'),
    ['-D', data, '-U', 'postgres', '--auth=trust', '--encoding=UTF8', '--locale=C', '--no-sync'],
    { stdio: ['ignore', 'ignore', 'inherit'], cwd: folder, ...who },
  )

  const port = await freePort()
  const settings = [`port=${port}`, 'listen_addresses=127.0.0.1', `unix_socket_directories=${folder}`]
  const quick = ['fsync=off', 'full_page_writes=off', 'max_connections=400']
  const program = [
    join(programs, 'postgres'),
    '-D',
    data,
    ...[...settings, ...quick].flatMap((setting) => ['-c', setting]),
  ]
  // The server stops when its input closes, which also happens when the tests are killed.
  const server = spawn('sh', ['-c', '"$@" & read _; kill -INT $!; wait', 'sh', ...program], {
    stdio: ['pipe', 'ignore', 'pipe'],
    cwd: folder,
    ...who,
  })
  const stopped = once(server, 'exit')
  await new Promise((resolve, reject) => {
    server.once('exit', () => reject(new Error('PostgreSQL did not start')))
    server.stderr.on('data', (lines) => String(lines).includes('ready to accept connections') && resolve())
  })

  return {
    url: `postgres://postgres@127.0.0.1:${port}/postgres`,
    async stop() {
      server.stdin.end()
      await stopped
      rmSync(folder, { recursive: true })
    },
  }
}

async function run(serverUrl, statement) {
  const client = new pg.Client({ connectionString: serverUrl })
  await client.connect()
  await client.query(statement)
  await client.end()
}

/** Creates a database and returns its address. Nobody may be connected to the template. */
export async function createDatabase(serverUrl, name, template = 'template1') {
  await run(serverUrl, `create database ${name} template ${template}`)
  return new URL(name, serverUrl).href
}

export const dropDatabase = (serverUrl, name) => run(serverUrl, `drop database ${name} with (force)`)

/** Returns the user "postgres", who runs the server if the tests run as root: PostgreSQL refuses to run as root. */
function ownerOfPostgres() {
  const idOf = (option) => Number(execFileSync('id', [option, 'postgres']))
  return { uid: idOf('-u'), gid: idOf('-g') }
}
