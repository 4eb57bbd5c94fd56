import { once } from 'node:events'
import { createServer } from 'node:net'

/**
 * Holds a free loopback port until it is released. Systems give outgoing connections the ports from 32768 up, and one that
 * lasts would keep whoever needs the port from it.
 */
export async function holdPort(): Promise<{ port: number; release(): Promise<unknown> }> {
  for (;;) {
    const port = 20_000 + Math.floor(Math.random() * 12_000)
    const holder = createServer().listen(port, '127.0.0.1')
    try {
      await once(holder, 'listening')
      return { port, release: () => new Promise((done) => holder.close(done)) }
    } catch {
      // Taken.
    }
  }
}
