import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'

const states = { idle: 0, running: 1, cancelling: 2, cancelled: 3 }

/** Sets PostgreSQL's flags for a cancelled statement from another thread, as a signal would on a server. */
export class Watchdog {
  private readonly state = new Int32Array(new SharedArrayBuffer(4))
  private readonly deadline = new Float64Array(new SharedArrayBuffer(8))
  private readonly bytes: Int8Array
  private readonly worker: Worker

  /** The flags are given by their addresses in the memory. */
  constructor(
    { buffer: memory }: WebAssembly.Memory,
    private readonly flags: number[],
  ) {
    this.bytes = new Int8Array(memory)
    const { state, deadline } = this
    // By its path: tests of components have another URL class, which workers refuse.
    this.worker = new Worker(join(dirname(fileURLToPath(import.meta.url)), 'watchdog-worker.mjs'), {
      workerData: { states, state, deadline, memory, flags },
      execArgv: [],
    })
    this.worker.unref()
  }

  /** Cancels what runs at this time, by `performance.now()`, unless `stop` is called before. */
  start(deadline: number): void {
    this.deadline[0] = performance.timeOrigin + deadline
    Atomics.store(this.state, 0, states.running)
  }

  /** Returns whether the statement was cancelled. */
  stop(): boolean {
    if (Atomics.compareExchange(this.state, 0, states.running, states.idle) === states.running) return false
    while (Atomics.load(this.state, 0) === states.cancelling);
    for (const flag of this.flags) this.bytes[flag] = 0
    Atomics.store(this.state, 0, states.idle)
    return true
  }

  close(): void {
    void this.worker.terminate()
  }
}
