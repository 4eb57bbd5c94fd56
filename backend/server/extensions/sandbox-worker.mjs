// Runs one handler in QuickJS. Plain JavaScript, so that a thread starts without a compiler.
import { constants, setPriority } from 'node:os'
import { parentPort, workerData } from 'node:worker_threads'
import { newQuickJSWASMModuleFromVariant, newVariant, RELEASE_SYNC } from 'quickjs-emscripten'

const PAGES_PER_MB = 16
const MEMORY_MB = 64
const COMPUTING_MS = 2000
const MAX_MESSAGE_LENGTH = 512 * 1024
const MAX_MESSAGES = 300
/** The main thread parses all of it. */
const MAX_TOTAL_LENGTH = 3 * 1024 * 1024

// Endless loops would take the processor from the server's own thread. Elsewhere than on Linux this is the whole process's.
if (process.platform === 'linux') setPriority(constants.priority.PRIORITY_BELOW_NORMAL)

/** Evaluated inside the sandbox. `send` is its only way out, and takes only text. */
const GUEST = `(send) => {
  const post = (message) => send(JSON.stringify(message))
  const requests = []
  let lines = 0
  const show = (value) => typeof value === 'string' || value instanceof Error ? String(value) : JSON.stringify(value)
  const log = (...values) => { if (++lines <= 100) post({ log: values.map(show).join(' ').slice(0, 2000) }) }
  const fetch = (url, options) => new Promise((resolve, reject) => {
    post({ id: requests.push({ resolve, reject }) - 1, request: { ...options, url: String(url) } })
  })
  globalThis.console = { log, info: log, warn: log, error: log }
  return {
    async start(module, input) {
      const { event, config, handles } = JSON.parse(input)
      const secret = (alias) => {
        if (!Object.hasOwn(handles, alias)) throw new Error('No secret is connected under the name "' + alias + '".')
        return handles[alias]
      }
      try {
        const handler = (await module).default
        if (typeof handler !== 'function') throw new Error('The code must export its handler as default.')
        post({ done: true, output: await handler(event, { log, fetch, secret, config }) })
      } catch (error) {
        post({ failed: error instanceof Error ? error.message : show(error) ?? 'undefined' })
      }
    },
    answer(input) {
      const { id, error, text, ...response } = JSON.parse(input)
      if (error) requests[id].reject(new Error(error))
      else requests[id].resolve({ ...response, text: async () => text, json: async () => JSON.parse(text) })
    },
  }
}`

const wasmMemory = new WebAssembly.Memory({ initial: 16 * PAGES_PER_MB, maximum: MEMORY_MB * PAGES_PER_MB })
const engine = await newQuickJSWASMModuleFromVariant(newVariant(RELEASE_SYNC, { wasmMemory }))
const runtime = engine.newRuntime()
runtime.setMaxStackSize(256 * 1024)
const context = runtime.newContext()

/** Handles are never disposed: the thread ends with the run. */
function stop(message) {
  parentPort.postMessage(JSON.stringify(message))
  process.exit()
}

let messages = 0
let totalLength = 0
const send = context.newFunction('send', (handle) => {
  const text = context.getString(handle)
  if (text.length > MAX_MESSAGE_LENGTH) stop({ failed: 'A request or the result is larger than 512 KB.' })
  if (++messages > MAX_MESSAGES) stop({ failed: 'The code makes too many requests.' })
  totalLength += text.length
  if (totalLength > MAX_TOTAL_LENGTH) stop({ failed: 'The code sends more than 3 MB.' })
  parentPort.postMessage(text)
})

let remainingMs = COMPUTING_MS
let deadline = Number.POSITIVE_INFINITY
runtime.setInterruptHandler(() => performance.now() > deadline && stop({ timedOut: true }))

/** Lets the code run until it waits for something; only this time counts as computing. */
function compute(work) {
  deadline = performance.now() + remainingMs
  try {
    context.unwrapResult(work())
    context.unwrapResult(runtime.executePendingJobs())
  } catch (error) {
    stop({ failed: String(error.message || 'The code ran out of memory.').slice(0, 2000) })
  }
  remainingMs = deadline - performance.now()
}

const call = (target, ...values) => context.callFunction(target, context.undefined, ...values)
const guest = context.unwrapResult(call(context.unwrapResult(context.evalCode(GUEST)), send))
const [start, answer] = ['start', 'answer'].map((name) => context.getProp(guest, name))

parentPort.on('message', (text) => compute(() => call(answer, context.newString(text))))
parentPort.postMessage(null)
compute(() => {
  const module = context.unwrapResult(context.evalCode(workerData.code, 'handler.js', { type: 'module' }))
  return call(start, module, context.newString(workerData.input))
})
