import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensureClient } from './client.ts'
import { timeOf } from './figures.ts'
import { holdPort } from './free-port.ts'
import { type RunningServer, startServer } from './server-process.ts'

const root = mkdtempSync(join(tmpdir(), 'merovant-bench-'))
process.once('exit', () => rmSync(root, { recursive: true, force: true }))

/** A folder that lasts until this process ends. */
export const newFolder = () => mkdtempSync(join(root, 'data-'))

/** The usual start finds its data folder's former address. With a new one, the URLs in all rows are rewritten first. */
let port: number | undefined

async function samePort(): Promise<string> {
  if (!port) {
    const heldPort = await holdPort()
    await heldPort.release()
    port = heldPort.port
  }
  return String(port)
}

/** The seconds from a start on this data folder until the page answers. */
export async function timeStart(folder: string): Promise<number> {
  await ensureClient()
  const PORT = await samePort()
  let program: RunningServer | undefined
  try {
    const took = await timeOf(async () => {
      program = await startServer(folder, { PORT })
      await (await fetch(program.address)).text()
    })
    return took / 1000
  } finally {
    await program?.stop()
  }
}

let demo: Promise<{ folder: string; seconds: number }> | undefined

/** The one first start of a run, which seeds the demo. */
export function firstStart() {
  if (!demo) {
    const folder = newFolder()
    demo = timeStart(folder).then((seconds) => ({ folder, seconds }))
  }
  return demo
}

/** A data folder with the demo in it, for one benchmark alone. */
export async function copyDemo(): Promise<string> {
  const copy = newFolder()
  cpSync((await firstStart()).folder, copy, { recursive: true })
  return copy
}
