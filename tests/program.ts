import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Runs the built program for the journeys, on a free port and a data folder of its own. */
export default async function startProgram(): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-journeys-'))
  const { DATABASE_URL: _, ...inherited } = process.env
  const program = spawn(process.execPath, ['scripts/run.mjs', 'start'], {
    env: { ...inherited, HOST: '127.0.0.1', PORT: '0', DATA_DIR: folder, DEMO: 'on', DEMO_PASSWORD: '' },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((done) => program.once('exit', () => done()))
  let output = ''
  const address = await new Promise<string>((done, fail) => {
    const read = (text: Buffer) => {
      output += text
      const running = output.match(/runs at (\S+)/)
      if (running?.[1]) done(running[1])
    }
    program.stdout.on('data', read)
    program.stderr.on('data', read)
    void ended.then(() => fail(new Error(`The program ended before it was ready:\n${output}`)))
  })
  process.env.JOURNEY_ADDRESS = address
  process.env.JOURNEY_DATA = folder
  return async () => {
    program.kill('SIGTERM')
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
}
