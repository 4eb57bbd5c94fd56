// The whole program in one process: database, backend and client on one address.
import { mkdir } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import { join } from 'node:path'
import { getRequestListener } from '@hono/node-server'
import { seedDemo } from '../demo/demo.ts'
import { createApp } from './app.ts'
import type { Backend } from './backend.ts'
import { serveBuiltClient, serveClientSources } from './client.ts'
import { openEmbedded } from './embedded.ts'
import { keepKeys } from './keys.ts'
import { lockFolder } from './lock.ts'
import { createMailer } from './mail.ts'
import { openRemote } from './remote.ts'
import { loadSchema } from './schema.ts'
import { readSettings, type Settings } from './settings.ts'

/** Ends the start with one line for the person who started it. */
class StartError extends Error {}

function listen(server: Server, { port, host }: Settings): Promise<number> {
  return new Promise((done, fail) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE')
        fail(new StartError(`Port ${port} is taken by another program. Set PORT to a free one.`))
      else if (error.code === 'EADDRNOTAVAIL' || error.code === 'ENOTFOUND')
        fail(new StartError(`HOST names no address of this machine: ${host}`))
      else if (error.code === 'EACCES') fail(new StartError(`Port ${port} may not be opened by this user.`))
      else fail(error)
    })
    server.listen(port, host, () => {
      const address = server.address()
      done(typeof address === 'object' && address ? address.port : port)
    })
  })
}

async function start(): Promise<void> {
  const settings = readSettings(process.env)
  await mkdir(settings.dataDir, { recursive: true })
  const unlock = await lockFolder(settings.dataDir)
  if (!unlock)
    throw new StartError(
      `The data folder ${settings.dataDir} is in use by another start of this program. Set DATA_DIR to another one.`,
    )
  const keys = await keepKeys(settings.dataDir)
  const database = settings.databaseUrl
    ? await openRemote(settings.databaseUrl)
    : await openEmbedded(join(settings.dataDir, 'database'))
  const [known] = await database.query<{ schema: string | null }>(
    `select to_regnamespace('app')::text as schema`,
  )
  const backend: Backend = {
    database,
    settings,
    keys,
    sendMail: createMailer(settings),
  }
  if (!known?.schema) {
    await loadSchema(database)
    if (settings.demo) await seedDemo(backend)
  }

  const app = createApp(backend)
  // Requests that name thousands of rows carry them in their address.
  const server = createServer(
    { maxHeaderSize: 1024 * 1024 },
    getRequestListener(app.fetch, { overrideGlobalObjects: false }),
  )
  let closeClient = async () => {}
  if (process.argv.includes('--dev')) closeClient = await serveClientSources(app, backend, server)
  else serveBuiltClient(app, backend)
  const port = await listen(server, settings)

  let closing = false
  const close = async () => {
    if (closing) return
    closing = true
    const closed = new Promise((done) => server.close(done))
    server.closeIdleConnections()
    setTimeout(() => server.closeAllConnections(), 2000).unref()
    await closeClient()
    await closed
    await database.close()
    await unlock()
    process.exit(0)
  }
  process.on('SIGINT', close)
  process.on('SIGTERM', close)

  console.log(
    `Merovant runs at http://${settings.host === '127.0.0.1' ? 'localhost' : settings.host}:${port}`,
  )
}

start().catch((error) => {
  console.error(error instanceof Error && error.constructor !== Error ? error.message : error)
  process.exit(1)
})
