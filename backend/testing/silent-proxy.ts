import { connect, createServer, type Socket } from 'node:net'
import { databaseOn } from './prepare.ts'

/** The way to a database server, which can be cut as by a firewall: what is open stays open, and silent. */
export async function openSilentProxy(server: string, database: string, ownPort = 0) {
  const { hostname, port } = new URL(server)
  const sockets = new Set<Socket>()
  const proxy = createServer((caller) => {
    const target = connect(Number(port || 5432), hostname)
    for (const [from, to] of [
      [caller, target],
      [target, caller],
    ] as const) {
      sockets.add(from)
      from.pipe(to)
      from.on('error', () => to.destroy())
    }
  })
  await new Promise<void>((done) => proxy.listen(ownPort, '127.0.0.1', done))
  const address = new URL(databaseOn(server, database))
  address.hostname = '127.0.0.1'
  address.port = String(Object(proxy.address()).port)
  return {
    url: address.href,
    /** Silences the connections that are open now. */
    cut: () => {
      for (const socket of sockets) socket.unpipe().pause()
    },
    close: () => {
      for (const socket of sockets) socket.destroy()
      proxy.close()
    },
  }
}
