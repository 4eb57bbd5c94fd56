import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { OAUTH_APPS } from '../../backend/testing/oauth.ts'
import { openStandIn } from '../../backend/testing/stand-in.ts'
import { type RunningServer, startServer } from '../../scripts/server-process.ts'
import type { DeploymentMode } from '../../src/foundation/deployment/deployment-flags.ts'

export const PLATFORM_KEYS = {
  GEMINI_KEY: 'media-e2e',
  GOOGLE_ADS_DEVELOPER_TOKEN: 'ads-e2e',
  PLATFORM_PAYSTACK_PUBLIC_KEY: 'pk_test_e2e',
  PLATFORM_PAYSTACK_SECRET_KEY: 'sk_test_e2e',
}

/** Only the marketplace has them, so that the other servers show what happens without. */
const CARD_KEYS = {
  CARD_PROCESSOR_PUBLISHABLE_KEY: 'pk_test_e2e',
  PLATFORM_STRIPE_SECRET_KEY: 'sk_test_e2e',
}

/** An embedded database answers one request at a time, and would hold up more workers than this. */
const WORKERS_PER_SERVER = 2

/** In the test runner's own process: the servers of each deployment mode, started when a worker first asks for one. */
export async function openServerPool(): Promise<() => Promise<void>> {
  const root = mkdtempSync(join(tmpdir(), 'merovant-e2e-'))
  const servers = new Map<string, Promise<RunningServer>>()
  async function serverFor(mode: string, group = '0') {
    const name = `${mode}-${group}`
    const folder = join(root, name)
    const server =
      servers.get(name) ??
      startServer(folder, {
        ...OAUTH_APPS,
        ...PLATFORM_KEYS,
        ...(mode === 'marketplace' && CARD_KEYS),
        DEPLOYMENT_MODE: mode,
      })
    servers.set(name, server)
    return { address: (await server).address, folder }
  }
  // This one builds the client for all of them.
  const standard = await serverFor('standard')
  const pool = await openStandIn({ 'GET /:mode/:group': (_, { mode = '', group }) => serverFor(mode, group) })
  Object.assign(process.env, { E2E_POOL: pool.url, E2E_ADDRESS: standard.address, E2E_DATA: standard.folder })
  return async () => {
    await pool.close()
    await Promise.allSettled([...servers.values()].map(async (server) => (await server).stop()))
    rmSync(root, { recursive: true, force: true })
  }
}

/** In a worker: points `E2E_ADDRESS` and `E2E_DATA`, and so every helper, at its server of this mode. */
export async function selectServer(mode: DeploymentMode): Promise<string> {
  const group = Math.floor(Number(process.env.TEST_PARALLEL_INDEX) / WORKERS_PER_SERVER)
  const response = await fetch(`${process.env.E2E_POOL}/${mode}/${group}`)
  if (!response.ok) throw new Error(`The ${mode} server did not start; see the output above.`)
  const { address, folder }: { address: string; folder: string } = await response.json()
  Object.assign(process.env, { E2E_ADDRESS: address, E2E_DATA: folder })
  return address
}

/**
 * A new installation of the test's own, without a demo, to which every helper points until it is closed. `offline` stops
 * the program for what can only be done then, and starts it again, at another address.
 */
export async function openInstallation(mode: DeploymentMode) {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-new-'))
  const shared = { E2E_ADDRESS: process.env.E2E_ADDRESS, E2E_DATA: process.env.E2E_DATA }
  const start = async () => {
    const server = await startServer(folder, { ...PLATFORM_KEYS, DEPLOYMENT_MODE: mode, DEMO: 'off' })
    Object.assign(process.env, { E2E_ADDRESS: server.address, E2E_DATA: folder })
    return server
  }
  let server = await start()
  return {
    async offline(work: (folder: string) => Promise<unknown>): Promise<void> {
      await server.stop()
      await work(folder)
      server = await start()
    },
    async close(): Promise<void> {
      await server.stop()
      Object.assign(process.env, shared)
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** A page of another surface of the same server: `onHost('shop', '/cart')`, `onHost('www')`, or an agency's slug. */
export function onHost(subdomain: string, path = '/'): string {
  const url = new URL(path, process.env.E2E_ADDRESS)
  url.hostname = `${subdomain}.localhost`
  return url.href
}
