import { fsyncSync } from 'node:fs'
import { PGlite, types } from '@electric-sql/pglite'

const parsers = {
  [types.INT8]: Number,
  [types.NUMERIC]: Number,
  [types.DATE]: (text: string) => text,
  [types.TIMESTAMP]: (text: string) => text,
  [types.TIMESTAMPTZ]: (text: string) => new Date(text).toISOString(),
}

/** Whether PostgreSQL itself has rejected the statement, which is no crash. */
const isRefusal = (thrown: unknown) => Object(thrown).status === 100

/** PGlite made durable: it flushes to disk, and stops after a crash. */
export class Engine extends PGlite {
  /**
   * Set once a statement has run out of stack or memory. PGlite would go on as if that statement had succeeded; this
   * engine does nothing more, so that no half of it is ever committed.
   */
  crash: Error | undefined

  static async start(folder: string | undefined, configuration: string[]): Promise<Engine> {
    const startParams = [...PGlite.defaultStartParams, ...configuration.flatMap((one) => ['-c', one])]
    const engine = new Engine({ dataDir: folder, parsers, startParams })
    await engine.waitReady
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
    const answer = this.crash ? undefined : super.execProtocolRawSync(message)
    if (!answer || this.crash) throw this.crash
    return answer
  }

  /** After a crash the files are closed as they are, and the next start recovers them from the write-ahead log. */
  override async close(): Promise<void> {
    if (this.crash) this.Module.FS.quit()
    else await super.close()
  }
}
