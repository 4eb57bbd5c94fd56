import { createServer } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { getRequestListener } from '@hono/node-server'
import { describeDemoAccounts, guardDemoAccounts } from '../demo/accounts.ts'
import { followAgencySuffix } from './agencies/hosts.ts'
import { createApp } from './app.ts'
import type { Backend } from './backend.ts'
import { serveBuiltClient, serveClientSources } from './client.ts'
import { shareScripts } from './client-scripts/shared-scripts.ts'
import { startHousekeeping } from './database/housekeeping.ts'
import { markComplete } from './database/schema.ts'
import { makeWayForNewer } from './database/updates.ts'
import { applyDeploymentSettings } from './deployment/apply-settings.ts'
import { leaveService } from './health.ts'
import { discoverJobs, registryOf } from './jobs/registry.ts'
import { startWorker } from './jobs/worker.ts'
import { closeStalled, finishRequests, listen } from './listen.ts'
import { logFailure, outliveLog } from './log.ts'
import { outboxFolder } from './mail/mail.ts'
import { attachRealtime } from './realtime/attach.ts'
import { isPublished, localAddress, refuseOpenDemo } from './settings.ts'
import { prepareFirstViews } from './site/first-view.ts'
import { followAddress } from './storage/address.ts'

/** A database server that no longer answers must not keep the program from ending. */
const LONGEST_CLOSE_MS = 10_000
/** Others serve meanwhile. */
const LONGEST_REQUEST_MS = 8000
/** In which load balancers learn that this process leaves. Until then they send it their requests. */
const LEAVING_MS = 15_000

/** Serves requests until the process is signalled to stop. */
export async function serve(
  backend: Backend,
  fresh: boolean,
  unlock: () => Promise<void>,
  clientBuilt?: Promise<void>,
): Promise<void> {
  const { database, settings } = backend
  await applyDeploymentSettings(backend)
  if (fresh) {
    if (settings.demo) {
      refuseOpenDemo(settings)
      console.log('Filling the demo shop …')
      await (await import('../demo/demo.ts')).seedDemo(backend)
    }
    await markComplete(database)
  }
  await guardDemoAccounts(backend)
  await followAddress(backend)
  await followAgencySuffix(backend)

  await clientBuilt

  const app = createApp(backend)
  // Requests that name thousands of rows carry them in their address. Connections stay open longer than proxies and busy
  // clients leave them idle, or these would write into one that is just being closed.
  const server = createServer(
    { maxHeaderSize: 1024 * 1024, keepAliveTimeout: 65_000 },
    getRequestListener(app.fetch, { overrideGlobalObjects: false }),
  )
  closeStalled(server)
  let closeClient = async () => {}
  const isDevelopment = process.argv.includes('--dev')
  if (isDevelopment) closeClient = await serveClientSources(app, backend, server)
  else {
    // This version's own pages do without.
    await shareScripts(backend).catch((failure) => logFailure('client scripts', failure))
    serveBuiltClient(app, backend)
  }
  const closeRealtime = attachRealtime(server, backend)
  await listen(server, settings)
  const endHousekeeping = settings.databaseUrl ? undefined : startHousekeeping(database)
  const stopWorker = await startWorker(backend, registryOf(await discoverJobs()))
  // An unhandled rejection would otherwise stop the server, and every till with it.
  process.on('unhandledRejection', (failure) => logFailure('unawaited', failure))
  outliveLog()

  let closing = false
  let isLeaving = false
  const close = async () => {
    if (closing) return
    closing = true
    if (settings.databaseUrl) setTimeout(() => process.exit(0), LONGEST_CLOSE_MS).unref()
    const requestsFinished = finishRequests(server, settings.databaseUrl ? LONGEST_REQUEST_MS : 2000)
    await Promise.all([closeClient(), closeRealtime(), endHousekeeping?.(), stopWorker()])
    await requestsFinished
    await database.close()
    await unlock()
    process.exit(0)
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, close)
  if (settings.databaseUrl)
    await makeWayForNewer(database, async () => {
      if (isLeaving) return
      isLeaving = true
      console.log('A newer version has taken over: this one finishes its requests and ends.')
      leaveService(backend)
      await Promise.all([stopWorker(), sleep(LEAVING_MS)])
      await close()
    })

  const host = settings.host.includes(':') ? `[${settings.host}]` : settings.host
  const ownAddress = localAddress(settings)
  console.log(`Merovant runs at ${ownAddress ?? `http://${host}:${settings.port}`}`)
  for (const line of await describeDemoAccounts(backend)) console.log(line)
  const mails =
    ownAddress && !isPublished(settings) ? `at ${ownAddress}/outbox` : `in ${outboxFolder(settings)}`
  if (!settings.smtpUrl) console.log(`Mails it writes are ${mails}`)
  if (!isDevelopment) await prepareFirstViews()
}
