import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startProgram } from '../scripts/program.ts'

/** Runs the built program for the journeys, with a data folder of its own. */
export default async function setUp(): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-journeys-'))
  const program = await startProgram(folder)
  process.env.JOURNEY_ADDRESS = program.address
  process.env.JOURNEY_DATA = folder
  return async () => {
    await program.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
