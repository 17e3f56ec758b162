import { once } from 'node:events'
import { createServer } from 'node:net'

/**
 * Next port to try. Ports from 32768 aren't used: outgoing connections get them, and one could take the port before the
 * server starts. Beginning at the process's id keeps tests that run at the same time from choosing the same port.
 */
let next = process.pid * 50

export async function freePort() {
  while (true) {
    const port = 15_000 + (next++ % 17_000)
    const probe = createServer().listen(port, '127.0.0.1')
    const isFree = await once(probe, 'listening').then(
      () => true,
      () => false,
    )
    if (!isFree) continue
    probe.close()
    await once(probe, 'close')
    return port
  }
}
