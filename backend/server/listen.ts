import { createServer, type Server } from 'node:http'
import { type Settings, StartError } from './settings.ts'

export function listen(server: Server, { port, host }: Settings): Promise<number> {
  return new Promise((done, fail) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE')
        fail(new StartError(`Port ${port} is taken by another program. Set PORT to a free one.`))
      else if (error.code === 'EADDRNOTAVAIL' || error.code === 'ENOTFOUND')
        fail(new StartError(`HOST names no address of this machine: ${host}. Leave it out, or name one.`))
      else if (error.code === 'EACCES')
        fail(new StartError(`Port ${port} may not be opened by this user. Set PORT to one above 1023.`))
      else fail(error)
    })
    server.listen(port, host, () => {
      const address = server.address()
      done(typeof address === 'object' && address ? address.port : port)
    })
  })
}

/** The largest file takes so long on a line of 256 kbit/s. */
const LONGEST_UPLOAD_MS = 3_600_000

/**
 * Gives uploads over slow lines their time, and closes connections on which nothing has moved for so long amid a request or a
 * response: what has come of it, or is left of it, stays in memory.
 */
export function closeStalled(server: Server, idleMs = 120_000): void {
  server.requestTimeout = LONGEST_UPLOAD_MS
  server.setTimeout(idleMs)
  server.on('request', (request, response) =>
    response.on('timeout', (socket) => {
      if (socket.writableLength || !request.complete) socket.destroy()
    }),
  )
}

const LOOK_FOR_IDLE_MS = 50

/** Takes no new connections, and returns once the requests under way are answered or the time is over. */
export async function finishRequests(server: Server, longestMs: number): Promise<void> {
  const closed = new Promise((done) => server.close(done))
  // A load balancer goes on using the connections that it has.
  server.prependListener('request', (_request, response) => response.setHeader('connection', 'close'))
  const closeIdle = setInterval(() => server.closeIdleConnections(), LOOK_FOR_IDLE_MS)
  const cutOff = setTimeout(() => server.closeAllConnections(), longestMs)
  await closed
  clearInterval(closeIdle)
  clearTimeout(cutOff)
}

/** Finds out before the long work of a first start whether the address can be had, and a port where any will do. */
export async function choosePort(settings: Settings): Promise<number> {
  const probe = createServer()
  const port = await listen(probe, settings)
  await new Promise((done) => probe.close(done))
  return port
}
