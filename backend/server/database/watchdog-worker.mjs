// Cancels a statement of the embedded database that has used up its time: the database's own thread is busy with it
// until then.
import { workerData } from 'node:worker_threads'

const EVERY_MS = 20
const { states, state, ends, memory, flags } = workerData
const bytes = new Int8Array(memory)

setInterval(() => {
  const run = Atomics.load(state, 0)
  if (run < states.firstRun) return
  const [time, work] = ends
  const { user, system } = process.cpuUsage()
  // On a busy machine a statement waits for the processor, too, and that time doesn't count.
  if (Number(process.hrtime.bigint()) / 1e6 < time || (user + system) / 1000 < work) return
  // The statement may have ended meanwhile, and the flags must not reach the next one.
  if (Atomics.compareExchange(state, 0, run, states.cancelling) !== run) return
  for (const flag of flags) bytes[flag] = 1
  Atomics.store(state, 0, states.cancelled)
}, EVERY_MS)
