import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { OAUTH_APPS } from '../../backend/testing/oauth.ts'
import { openStandIn } from '../../backend/testing/stand-in.ts'
import { type RunningServer, startServer } from '../../scripts/server-process.ts'
import type { DeploymentMode } from '../../src/foundation/deployment/deployment-flags.ts'
import { reserveProviderPorts } from './provider-relay.ts'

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

interface PooledServer {
  address: string
  folder: string
  /** The settings with the addresses where it looks for providers. */
  providers: Record<string, string>
}

/** In the test runner's own process: the servers of each deployment mode, started when a worker first asks for one. */
export async function openServerPool(): Promise<() => Promise<void>> {
  const root = mkdtempSync(join(tmpdir(), 'merovant-e2e-'))
  const programs: RunningServer[] = []
  const demos = new Map<string, Promise<string>>()
  const servers = new Map<string, Promise<PooledServer>>()
  async function start(mode: string, folder: string) {
    const providers = await reserveProviderPorts()
    const program = await startServer(folder, {
      ...OAUTH_APPS,
      ...PLATFORM_KEYS,
      ...(mode === 'marketplace' && CARD_KEYS),
      ...providers,
      DEPLOYMENT_MODE: mode,
    })
    programs.push(program)
    return { program, providers }
  }
  /** A data folder with the mode's demo, to be copied: seeding one takes three times as long as starting with it. */
  function demoFor(mode: string): Promise<string> {
    const folder = join(root, `${mode}-demo`)
    const demo =
      demos.get(mode) ?? start(mode, folder).then(({ program }) => program.stop().then(() => folder))
    demos.set(mode, demo)
    return demo
  }
  async function startCopy(mode: string, folder: string): Promise<PooledServer> {
    cpSync(await demoFor(mode), folder, { recursive: true })
    const { program, providers } = await start(mode, folder)
    return { address: program.address, folder, providers }
  }
  function serverFor(mode: string, group = '0') {
    const name = `${mode}-${group}`
    const server = servers.get(name) ?? startCopy(mode, join(root, name))
    servers.set(name, server)
    return server
  }
  // This one builds the client for all of them.
  const standard = await serverFor('standard')
  const pool = await openStandIn({ 'GET /:mode/:group': (_, { mode = '', group }) => serverFor(mode, group) })
  Object.assign(process.env, {
    E2E_POOL: pool.url,
    E2E_DEMO: await demoFor('standard'),
    E2E_ADDRESS: standard.address,
    E2E_DATA: standard.folder,
  })
  return async () => {
    await pool.close()
    await Promise.allSettled(servers.values())
    await Promise.all(programs.map((program) => program.stop()))
    rmSync(root, { recursive: true, force: true })
  }
}

/** In a worker: points the environment, and so every helper, at its server of this mode. */
export async function selectServer(mode: DeploymentMode): Promise<string> {
  const group = Math.floor(Number(process.env.TEST_PARALLEL_INDEX) / WORKERS_PER_SERVER)
  const response = await fetch(`${process.env.E2E_POOL}/${mode}/${group}`)
  if (!response.ok) throw new Error(`The ${mode} server did not start; see the output above.`)
  const { address, folder, providers }: PooledServer = await response.json()
  Object.assign(process.env, { E2E_ADDRESS: address, E2E_DATA: folder, ...providers })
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
