import { spawn } from 'node:child_process'

/** Starts the built server and returns its process once it accepts requests. If it ends before, throws its output. */
export async function startServerProcess(
  folder: string,
  port: number,
  settings: Record<string, string> = {},
  [program, ...args] = [process.execPath, 'dist/server/main.js'],
) {
  const own = { DATA_DIR: folder, DATABASE_URL: '', HOST: '127.0.0.1', PORT: String(port), NODE_ENV: 'production' }
  const server = spawn(program!, args, { env: { ...process.env, ...own, ...settings } })
  let said = ''
  await new Promise<void>((resolve, reject) => {
    const listen = (text: Buffer) => {
      said += text
      if (said.includes('dizi: ')) resolve()
    }
    server.stdout.on('data', listen)
    server.stderr.on('data', listen)
    server.once('close', (status) => reject(new Error(`ended with ${status}: ${said}`)))
  })
  return server
}
