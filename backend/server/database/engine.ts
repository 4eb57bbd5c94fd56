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
const isRefusal = (failure: unknown) => Object(failure).status === 100

/**
 * Parse, bind, describe and execute. What begins and ends a transaction is sent as other messages, and is never
 * cancelled: PGlite would take the transaction for ended, and all that follows would be part of it.
 */
const STATEMENT_MESSAGES = new Set<unknown>([...'PBDE'].map((letter) => letter.charCodeAt(0)))

const LIBRARIES = '/pglite/lib/postgresql'

let compiledModule: Promise<WebAssembly.Module> | undefined

async function compile(): Promise<WebAssembly.Module> {
  const folder = dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite'))
  return WebAssembly.compile(sharingMemory(await readFile(join(folder, 'pglite.wasm'))))
}

type Options = Parameters<NodeFS['init']>[1]
type Instantiated = (instance: WebAssembly.Instance, module: WebAssembly.Module) => void

/** The database's files. Its memory is shared with the watchdog's thread, which PGlite doesn't provide for. */
class Folder extends NodeFS {
  watchdog: Watchdog | undefined

  override async init(engine: PGlite, options: Options) {
    const { emscriptenOpts } = await super.init(engine, options)
    compiledModule ??= compile()
    const module = await compiledModule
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
  /** How many milliseconds the statements from now on may take together; the one that exceeds them is cancelled. */
  msLeft = Number.POSITIVE_INFINITY
  private isCancellable = false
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
        engine.inTime(step)
      } catch (cause) {
        if (!isRefusal(cause)) engine.crash ??= new Error(`The database broke down: ${cause}`, { cause })
        throw cause
      }
    }
    return engine
  }

  override execProtocolRawSync(message: Uint8Array): Uint8Array {
    this.isCancellable = STATEMENT_MESSAGES.has(message[0])
    const answer = this.crash ? undefined : super.execProtocolRawSync(message)
    if (!answer || this.crash) throw this.crash
    return answer
  }

  private inTime(step: () => void): void {
    if (!this.watchdog || !this.isCancellable || this.msLeft === Number.POSITIVE_INFINITY) step()
    else this.msLeft -= this.watchdog.watch(this.msLeft, step)
  }

  /** After a crash the files are closed as they are, and the next start recovers them from the write-ahead log. */
  override async close(): Promise<void> {
    if (this.crash) this.Module.FS.quit()
    else await super.close()
    this.watchdog?.close()
  }
}
