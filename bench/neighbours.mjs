import { setTimeout } from 'node:timers/promises'
import { parentPort } from 'node:worker_threads'

/**
 * Measures how long one person's large request delays another person's small ones. Runs in a worker thread: in the
 * server's thread, the measurement would have to wait, too.
 */

parentPort.on('message', async ({ big, small }) => {
  const before = process.memoryUsage.rss()
  let [most, wait] = [before, 0]
  let isAnswered = false
  const watch = async () => {
    while (!isAnswered) {
      most = Math.max(most, process.memoryUsage.rss())
      await setTimeout(2)
    }
  }
  const ask = async () => {
    do {
      const start = performance.now()
      // After a stall, the server may have closed the connection: try again.
      while (
        !(await fetch(small.address, small.init).then(
          (response) => response.text(),
          () => '',
        ))
      );
      wait = Math.max(wait, performance.now() - start)
    } while (!isAnswered)
  }
  const others = [watch(), ask()]
  const reply = await fetch(big.address, big.init).then(
    (response) => response.text(),
    (error) => String(error.cause ?? error),
  )
  isAnswered = true
  await Promise.all(others)
  parentPort.postMessage({
    wait,
    memory: (most - before) / 1_000_000,
    reply: reply.slice(0, 300),
    size: reply.length,
    hasWritten: reply.includes('"wrote":') || !reply.includes('"asOf":'),
  })
})
