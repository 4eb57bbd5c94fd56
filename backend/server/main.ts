// The whole program in one process: database, backend and client on one address.
import { mkdir } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import { getRequestListener } from '@hono/node-server'
import { describeDemoAccounts, guardDemoAccounts } from '../demo/accounts.ts'
import { seedDemo } from '../demo/demo.ts'
import { createApp } from './app.ts'
import type { Backend } from './backend.ts'
import { serveBuiltClient, serveClientSources } from './client.ts'
import { keepKeys } from './keys.ts'
import { lockFolder } from './lock.ts'
import { createMailer } from './mail.ts'
import { openDatabase } from './open-database.ts'
import { attachRealtime } from './realtime/attach.ts'
import { markComplete } from './schema.ts'
import { isLoopback, readSettings, type Settings, StartError } from './settings.ts'
import { followAddress } from './storage/address.ts'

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

/** Finds out before the long work of a first start whether the address can be had, and a port where any will do. */
async function choosePort(settings: Settings): Promise<number> {
  const probe = createServer()
  const port = await listen(probe, settings)
  await new Promise((done) => probe.close(done))
  return port
}

async function start(): Promise<void> {
  const wanted = readSettings(process.env)
  await mkdir(wanted.dataDir, { recursive: true })
  const unlock = await lockFolder(wanted.dataDir)
  if (!unlock)
    throw new StartError(
      `The data folder ${wanted.dataDir} is in use by another start of this program. Set DATA_DIR to another one.`,
    )
  const settings = readSettings({ ...process.env, PORT: String(await choosePort(wanted)) })
  const keys = await keepKeys(settings.dataDir)
  const { database, fresh } = await openDatabase(settings, console.log)
  try {
    await serve({ database, settings, keys, sendMail: createMailer(settings) }, fresh, unlock)
  } catch (error) {
    await database.close()
    throw error
  }
}

async function serve(backend: Backend, fresh: boolean, unlock: () => Promise<void>): Promise<void> {
  const { database, settings } = backend
  if (fresh) {
    if (settings.demo) await seedDemo(backend)
    await markComplete(database)
  }
  await guardDemoAccounts(backend)
  await followAddress(backend)

  const app = createApp(backend)
  // Requests that name thousands of rows carry them in their address. Connections stay open longer than proxies and busy
  // clients leave them idle, or these would write into one that is just being closed.
  const server = createServer(
    { maxHeaderSize: 1024 * 1024, keepAliveTimeout: 65_000 },
    getRequestListener(app.fetch, { overrideGlobalObjects: false }),
  )
  let closeClient = async () => {}
  if (process.argv.includes('--dev')) closeClient = await serveClientSources(app, backend, server)
  else serveBuiltClient(app, backend)
  const closeRealtime = attachRealtime(server, backend)
  await listen(server, settings)

  let closing = false
  const close = async () => {
    if (closing) return
    closing = true
    const closed = new Promise((done) => server.close(done))
    server.closeIdleConnections()
    setTimeout(() => server.closeAllConnections(), 2000).unref()
    await Promise.all([closeClient(), closeRealtime()])
    await closed
    await database.close()
    await unlock()
    process.exit(0)
  }
  process.on('SIGINT', close)
  process.on('SIGTERM', close)

  const host = settings.host.includes(':') ? `[${settings.host}]` : settings.host
  const address = `http://${isLoopback(settings.host) ? 'localhost' : host}:${settings.port}`
  console.log(`Merovant runs at ${address}`)
  for (const line of await describeDemoAccounts(backend)) console.log(line)
  if (!settings.smtpUrl) console.log(`Mails it writes are at ${address}/outbox`)
}

start().catch((error) => {
  console.error(error instanceof StartError ? error.message : error)
  process.exit(1)
})
