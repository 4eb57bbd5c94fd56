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

/** Finds out before the long work of a first start whether the address can be had, and a port where any will do. */
export async function choosePort(settings: Settings): Promise<number> {
  const probe = createServer()
  const port = await listen(probe, settings)
  await new Promise((done) => probe.close(done))
  return port
}
