import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer } from '../../scripts/server-process.ts'
import { reserveProviderPorts } from './provider-relay.ts'

/** Runs the built program for the journeys, with a data folder of its own. */
export default async function setUp(): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-e2e-'))
  await reserveProviderPorts()
  process.env.OUTBOUND_LOOPBACK = 'on'
  process.env.MPESA_SENDERS = '127.0.0.1 ::1'
  const program = await startServer(folder)
  process.env.E2E_ADDRESS = program.address
  process.env.E2E_DATA = folder
  return async () => {
    await program.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
