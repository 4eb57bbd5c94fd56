import { Worker } from 'node:worker_threads'
import * as z from 'zod'
import { OutboundError } from '../outbound/outbound-error.ts'
import { type RunContext, RunFailure } from './run-context.ts'

const MAX_THREADS = 16
/** So that one store's runaway code leaves threads for the others. */
const THREADS_PER_STORE = 6
/** Beyond these, a store gets only its first thread: a few stores together can't take them all. */
const SHARED_THREADS = 10
const MAX_WAITING_PER_STORE = 50

/** The code can forge any of these, so none of them is trusted with more than the code may do anyway. */
const messageSchema = z.object({
  log: z.string().optional(),
  id: z.number().optional(),
  request: z.unknown().optional(),
  done: z.boolean().optional(),
  output: z.unknown().optional(),
  failed: z.string().optional(),
  timedOut: z.boolean().optional(),
})

const runningStoreIds: string[] = []
const waitingRuns: { storeId: string; start(): void }[] = []

function startNext(): void {
  if (runningStoreIds.length >= MAX_THREADS) return
  const threadsPerStore = runningStoreIds.length < SHARED_THREADS ? THREADS_PER_STORE : 1
  const index = waitingRuns.findIndex(
    ({ storeId }) => runningStoreIds.filter((id) => id === storeId).length < threadsPerStore,
  )
  const [next] = index < 0 ? [] : waitingRuns.splice(index, 1)
  if (!next) return
  runningStoreIds.push(next.storeId)
  next.start()
}

/** A checkout waits for a thread no longer than its timeout. The wait is not the code's failure. */
function takeThread({ extension: { store_id: storeId, is_sync }, timeoutMs }: RunContext): Promise<void> {
  return new Promise((resolve, reject) => {
    const refuse = () => reject(new RunFailure('Too many runs are waiting.', 'skipped'))
    if (waitingRuns.filter((other) => other.storeId === storeId).length >= MAX_WAITING_PER_STORE)
      return refuse()
    function giveUp() {
      waitingRuns.splice(waitingRuns.indexOf(turn), 1)
      refuse()
    }
    const timer = is_sync ? setTimeout(giveUp, timeoutMs) : undefined
    const turn = {
      storeId,
      start() {
        clearTimeout(timer)
        resolve()
      },
    }
    waitingRuns.push(turn)
    startNext()
  })
}

function converse(worker: Worker, { network, log, timeoutMs }: RunContext): Promise<unknown> {
  let timer: NodeJS.Timeout | undefined
  return new Promise((resolve, reject) => {
    const timeOut = () => reject(new RunFailure('The code ran too long and was stopped.', 'timeout'))
    const crash = () =>
      reject(new RunFailure('The code was stopped: it used too much memory or sent something unreadable.'))
    async function receive(text: string) {
      const message = messageSchema.parse(JSON.parse(text))
      if (message.log !== undefined) log(message.log)
      else if (message.done) resolve(message.output)
      else if (message.timedOut) timeOut()
      else if (message.failed !== undefined) reject(new RunFailure(message.failed))
      else {
        const response = await network.fetch(message.request).catch((error: unknown) => ({
          error: error instanceof OutboundError ? error.message : 'The request could not be sent.',
        }))
        worker.postMessage(JSON.stringify({ id: message.id, ...response }))
      }
    }
    worker.on('message', (text: string | null) => {
      // Null means that the engine is ready: its start doesn't count towards the code's timeout.
      if (text === null) timer = setTimeout(timeOut, timeoutMs)
      else receive(text).catch(crash)
    })
    worker.on('error', crash).on('exit', crash)
  }).finally(() => clearTimeout(timer))
}

/** Runs hosted code in a thread of its own, which is ended whatever the code does. */
export async function runInSandbox(context: RunContext): Promise<unknown> {
  const { extension, event, network } = context
  const storeId = extension.store_id
  // An agency's hosted app may have none yet. Only where a store relies on it as a provider is that a failure.
  if (!extension.code)
    throw new RunFailure('There is no code to run.', extension.provides ? 'error' : 'skipped')
  await takeThread(context)
  let worker: Worker | undefined
  try {
    worker = new Worker(new URL('./sandbox-worker.mjs', import.meta.url), {
      workerData: {
        code: extension.code,
        input: JSON.stringify({ event, config: extension.config, handles: network.handles }),
      },
      env: {},
      execArgv: [],
      resourceLimits: { maxOldGenerationSizeMb: 64 },
    })
    return await converse(worker, context)
  } finally {
    void worker?.terminate()
    runningStoreIds.splice(runningStoreIds.indexOf(storeId), 1)
    startNext()
  }
}
