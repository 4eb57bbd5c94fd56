import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer } from '../server-process.ts'

async function secondsUntilPageAnswers(folder: string): Promise<string> {
  const began = performance.now()
  const program = await startServer(folder)
  await (await fetch(program.address)).text()
  const seconds = (performance.now() - began) / 1000
  await program.stop()
  return `${seconds.toFixed(1)} s`
}

export async function measureStart(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-bench-'))
  try {
    return [
      `first start, with the demo shop: ${await secondsUntilPageAnswers(folder)}`,
      `second start until the page answers: ${await secondsUntilPageAnswers(folder)} (at most 3 s)`,
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
