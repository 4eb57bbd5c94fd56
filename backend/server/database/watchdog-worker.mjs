// Cancels a statement of the embedded database that has run past its deadline: the database's own thread is busy with it
// until then.
import { workerData } from 'node:worker_threads'

const EVERY_MS = 20
const { states, state, deadline, memory, flags } = workerData
const bytes = new Int8Array(memory)

const now = () => performance.timeOrigin + performance.now()
const worked = () => {
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}

let watched = { deadline: 0, from: 0, worked: 0 }

setInterval(() => {
  if (Atomics.load(state, 0) !== states.running) return
  if (watched.deadline !== deadline[0]) watched = { deadline: deadline[0], from: now(), worked: worked() }
  // On a busy machine a statement waits for the processor, too, and that time doesn't count.
  if (now() < watched.deadline || worked() - watched.worked < watched.deadline - watched.from) return
  // The statement may end at this very moment, and the flags must not reach the next one.
  if (Atomics.compareExchange(state, 0, states.running, states.cancelling) !== states.running) return
  for (const flag of flags) bytes[flag] = 1
  Atomics.store(state, 0, states.cancelled)
}, EVERY_MS)
