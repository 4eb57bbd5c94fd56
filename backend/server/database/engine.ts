import { fsyncSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { PGlite, types } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { createSharedMemory, sharingMemory } from './shared-memory.ts'
import { Watchdog } from './watchdog.ts'

const parsers = {
  [types.INT8]: Number,
  [types.NUMERIC]: Number,
  [types.DATE]: (text: string) => text,
  [types.TIMESTAMP]: (text: string) => text,
  [types.TIMESTAMPTZ]: (text: string) => new Date(text).toISOString(),
}

/** Whether PostgreSQL itself has rejected the statement, which is no crash. */
const isRefusal = (thrown: unknown) => Object(thrown).status === 100

const LIBRARIES = '/pglite/lib/postgresql'

let compiled: Promise<WebAssembly.Module> | undefined

async function compile(): Promise<WebAssembly.Module> {
  const folder = dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite'))
  return WebAssembly.compile(sharingMemory(await readFile(join(folder, 'pglite.wasm'))))
}

type Options = Parameters<NodeFS['init']>[1]
type Instantiated = (instance: WebAssembly.Instance, module: WebAssembly.Module) => void

/** The database's files. Its memory is shared with the watchdog's thread, which PGlite doesn't provide for. */
class Folder extends NodeFS {
  watchdog: Watchdog | undefined

  override async init(engine: PGlite, given: Options) {
    const { emscriptenOpts } = await super.init(engine, given)
    compiled ??= compile()
    const module = await compiled
    const wasmMemory = createSharedMemory(2048)
    const instantiateWasm = (imports: WebAssembly.Imports, done: Instantiated) => {
      void WebAssembly.instantiate(module, imports).then((instance) => {
        const addressOf = (name: string) => Number(Object(instance.exports[name]).value)
        this.watchdog = new Watchdog(wasmMemory, ['QueryCancelPending', 'InterruptPending'].map(addressOf))
        done(instance, module)
      })
      return {}
    }
    return { emscriptenOpts: { ...emscriptenOpts, wasmMemory, instantiateWasm } }
  }

  override async initialSyncFs(): Promise<void> {
    await super.initialSyncFs()
    const { FS } = this.pg?.Module ?? {}
    for (const name of FS?.readdir(LIBRARIES) ?? []) {
      if (!name.endsWith('.so')) continue
      const path = `${LIBRARIES}/${name}`
      FS?.writeFile(path, sharingMemory(Buffer.from(FS.readFile(path))))
    }
  }
}

/** PGlite made durable and interruptible: it flushes to disk, ends what runs too long, and stops after a crash. */
export class Engine extends PGlite {
  /**
   * Set once a statement has run out of stack or memory. PGlite would go on as if that statement had succeeded; this
   * engine does nothing more, so that no half of it is ever committed.
   */
  crash: Error | undefined
  /** By `performance.now()`; the statement that runs then is cancelled, as by a server's `statement_timeout`. */
  deadline = Number.POSITIVE_INFINITY
  private watchdog: Watchdog | undefined

  static async start(folder: string, configuration: string[]): Promise<Engine> {
    const startParams = [...PGlite.defaultStartParams, ...configuration.flatMap((one) => ['-c', one])]
    const fs = new Folder(folder)
    const engine = new Engine({ fs, parsers, startParams })
    await engine.waitReady
    engine.watchdog = fs.watchdog
    const { Module } = engine
    // Its file system ignores PostgreSQL's fsync calls.
    Reflect.get(Module.NODEFS, 'stream_ops').fsync = (file: { nfd: number; node: { mode: number } }) => {
      if (process.platform !== 'win32' || !Module.FS.isDir(file.node.mode)) fsyncSync(file.nfd)
      return 0
    }
    const step = Module._PostgresMainLoopOnce
    Module._PostgresMainLoopOnce = () => {
      try {
        step()
      } catch (cause) {
        if (!isRefusal(cause)) engine.crash ??= new Error(`The database broke down: ${cause}`, { cause })
        throw cause
      }
    }
    return engine
  }

  override execProtocolRawSync(message: Uint8Array): Uint8Array {
    const answer = this.crash ? undefined : this.inTime(() => super.execProtocolRawSync(message))
    if (!answer || this.crash) throw this.crash
    return answer
  }

  private inTime<T>(work: () => T): T {
    if (!this.watchdog || this.deadline === Number.POSITIVE_INFINITY) return work()
    this.watchdog.start(this.deadline)
    try {
      return work()
    } finally {
      // What follows a cancelled statement is its rollback.
      if (this.watchdog.stop()) this.deadline = Number.POSITIVE_INFINITY
    }
  }

  /** After a crash the files are closed as they are, and the next start recovers them from the write-ahead log. */
  override async close(): Promise<void> {
    if (this.crash) this.Module.FS.quit()
    else await super.close()
    this.watchdog?.close()
  }
}
