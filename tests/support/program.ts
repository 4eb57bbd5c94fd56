import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startProgram } from '../../scripts/program.ts'

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  await new Promise((done) => server.close(done))
  return port
}

/** Runs the built program for the journeys, with a data folder of its own. */
export default async function setUp(): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-journeys-'))
  // The journey that takes payments opens its stand-in for the providers here.
  const port = String(await freePort())
  const url = `http://127.0.0.1:${port}`
  Object.assign(process.env, { STRIPE_URL: url, PAYPAL_URL: url, PAYSTACK_URL: url, MPESA_URL: url })
  process.env.MPESA_SENDERS = '127.0.0.1 ::1'
  process.env.JOURNEY_PROVIDERS = port
  const program = await startProgram(folder)
  process.env.JOURNEY_ADDRESS = program.address
  process.env.JOURNEY_DATA = folder
  return async () => {
    await program.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
