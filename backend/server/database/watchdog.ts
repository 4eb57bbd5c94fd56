import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'

/** While something runs, the state is its number, from `firstRun` on. */
const states = { idle: 0, cancelling: 1, cancelled: 2, firstRun: 3 }
const LAST_RUN = 2 ** 31 - 1

/** Of the same clock in all threads. */
const now = () => Number(process.hrtime.bigint()) / 1e6

/** Processor time of this process, in milliseconds. */
export function processorMs(): number {
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}

/** Sets PostgreSQL's flags for a cancelled statement from another thread, as a signal would on a server. */
export class Watchdog {
  private readonly state = new Int32Array(new SharedArrayBuffer(4))
  /** When the present run has used up its time: by the clock, and by the processor. */
  private readonly ends = new Float64Array(new SharedArrayBuffer(16))
  private readonly bytes: Int8Array
  private readonly worker: Worker
  private run: number = states.firstRun

  /** The flags are given by their addresses in the memory. */
  constructor(
    { buffer: memory }: WebAssembly.Memory,
    private readonly flags: number[],
  ) {
    this.bytes = new Int8Array(memory)
    const { state, ends } = this
    // By its path: tests of components have another URL class, which workers refuse.
    this.worker = new Worker(join(dirname(fileURLToPath(import.meta.url)), 'watchdog-worker.mjs'), {
      workerData: { states, state, ends, memory, flags },
      execArgv: [],
    })
    this.worker.unref()
  }

  /** Runs the work, cancels the statement in it after so many milliseconds, and returns how many it has used. */
  watch(ms: number, work: () => void): number {
    const began = now()
    const before = processorMs()
    this.ends[0] = began + ms
    this.ends[1] = before + ms
    this.run = this.run === LAST_RUN ? states.firstRun : this.run + 1
    Atomics.store(this.state, 0, this.run)
    try {
      work()
    } finally {
      this.stop()
    }
    return Math.min(now() - began, processorMs() - before)
  }

  private stop(): void {
    if (Atomics.compareExchange(this.state, 0, this.run, states.idle) === this.run) return
    while (Atomics.load(this.state, 0) === states.cancelling);
    for (const flag of this.flags) this.bytes[flag] = 0
    Atomics.store(this.state, 0, states.idle)
  }

  close(): void {
    void this.worker.terminate()
  }
}
