import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer } from '../../scripts/server-process.ts'

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  await new Promise((done) => server.close(done))
  return port
}

/** Runs the built program for the journeys, with a data folder of its own. */
export default async function setUp(): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-e2e-'))
  // The journey that takes payments opens its stand-in for the providers here.
  const port = String(await freePort())
  const url = `http://127.0.0.1:${port}`
  Object.assign(process.env, { STRIPE_URL: url, PAYPAL_URL: url, PAYSTACK_URL: url, MPESA_URL: url })
  process.env.MPESA_SENDERS = '127.0.0.1 ::1'
  process.env.E2E_PROVIDERS = port
  const program = await startServer(folder)
  process.env.E2E_ADDRESS = program.address
  process.env.E2E_DATA = folder
  return async () => {
    await program.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
