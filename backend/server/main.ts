// The whole program in one process: database, backend and client on one address.
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import { join } from 'node:path'
import { getRequestListener } from '@hono/node-server'
import { seedDemo } from '../demo/demo.ts'
import { createApp } from './app.ts'
import type { Backend } from './backend.ts'
import { serveBuiltClient, serveClientSources } from './client.ts'
import { keepKeys } from './keys.ts'
import { lockFolder } from './lock.ts'
import { openDatabase } from './open-database.ts'
import { markComplete } from './schema.ts'
import { readSettings, type Settings, StartError } from './settings.ts'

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
  const { database, fresh } = await openDatabase(settings, console.log)
  const backend: Backend = {
    database,
    settings,
    keys,
    sendMail: async (mail) => {
      await mkdir(join(settings.dataDir, 'outbox'), { recursive: true })
      await writeFile(join(settings.dataDir, 'outbox', `${randomUUID()}.json`), JSON.stringify(mail))
    },
  }
  if (fresh) {
    if (settings.demo) await seedDemo(backend)
    await markComplete(database)
  }

  const app = createApp(backend)
  const server = createServer(getRequestListener(app.fetch, { overrideGlobalObjects: false }))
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
