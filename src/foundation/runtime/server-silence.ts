import { compareClocks } from '@/foundation/runtime/server-clock'
import { settings } from '@/foundation/runtime/settings'

const LOOK_MS = 500
/** How long the server may say nothing before it is asked for a sign of life, which tells a slow answer from none. */
const ASK_AFTER_MS = 2000
const ASK_AGAIN_MS = 3000
/** Until then a request that failed may have been alone in that. */
const REPORT_REFUSAL_MS = 1500
const REPORT_SILENCE_MS = 3500
/** A connection that broke unnoticed never answers: a new request may. */
const GIVE_UP_MS = 30_000

interface Wait {
  since: number
  giveUp?: () => void
}

/** In the order in which they began. */
const waits = new Set<Wait>()
const listeners = new Set<() => void>()
let isSilent = false
/** When a request found no server; until the next answer. */
let refusedAt: number | undefined
let heardAt = 0
let askedAt: number | undefined
let lookedAt = 0
/** While the device slept or the page was busy, answers may have come that nobody has read yet. */
let missed = 0
let timer: ReturnType<typeof setTimeout> | undefined

const time = () => performance.now() - missed

function report(next: boolean) {
  if (next === isSilent) return
  isSilent = next
  for (const listener of listeners) listener()
}

function hear() {
  heardAt = time()
  refusedAt = undefined
  askedAt = undefined
  report(false)
}

function keepLooking() {
  if (timer !== undefined) return
  lookedAt = performance.now()
  timer = setTimeout(look, LOOK_MS)
}

/** A load balancer answers itself while the process behind it is gone. The backend's own refusals are JSON. */
const isFromGateway = ({ status, headers }: Response) =>
  status > 501 && !headers.get('content-type')?.includes('json')

function askForSign(now: number) {
  if (askedAt !== undefined && now - askedAt < ASK_AGAIN_MS) return
  askedAt = now
  const signal = AbortSignal.timeout(GIVE_UP_MS)
  fetch(`${settings.backendUrl}/health`, { mode: 'no-cors', cache: 'no-store', signal }).then(
    (response) => isFromGateway(response) || hear(),
    () => undefined,
  )
}

function look() {
  timer = undefined
  missed += Math.max(0, performance.now() - lookedAt - 4 * LOOK_MS)
  const now = time()
  const [oldest] = waits
  const silence = oldest ? now - Math.max(heardAt, oldest.since) : 0
  const refusal = refusedAt === undefined ? 0 : now - Math.max(heardAt, refusedAt)
  if (refusal > 0 || silence >= ASK_AFTER_MS) askForSign(now)
  const isWaiting = oldest !== undefined || refusedAt !== undefined
  report(isWaiting && (isSilent || refusal >= REPORT_REFUSAL_MS || silence >= REPORT_SILENCE_MS))
  if (silence >= GIVE_UP_MS) for (const { giveUp } of waits) giveUp?.()
  if (isWaiting) keepLooking()
}

/** Has the page say so when the server is what this waits for in vain. */
export async function untilAnswered<Answer>(answer: Promise<Answer>, giveUp?: () => void): Promise<Answer> {
  const wait = { since: time(), giveUp }
  waits.add(wait)
  keepLooking()
  try {
    return await answer
  } finally {
    waits.delete(wait)
  }
}

/** `fetch` for what the platform's own servers answer. Callers with a signal, and uploads, end their waits themselves. */
export function fetchFromServer(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const isUpload = init?.body != null && typeof init.body !== 'string'
  const abort = init?.signal || isUpload ? undefined : new AbortController()
  const signal = abort?.signal ?? init?.signal
  const send = async () => {
    try {
      const response = await fetch(input, { ...init, signal })
      // The write may have been carried out before the process ended.
      if (isFromGateway(response)) throw new TypeError('Failed to fetch')
      hear()
      compareClocks(response, init?.method)
      return response
    } catch (error) {
      if (!signal?.aborted) {
        refusedAt ??= time()
        keepLooking()
      }
      throw error
    }
  }
  return untilAnswered(send(), () =>
    abort?.abort(new DOMException('The server did not answer', 'TimeoutError')),
  )
}

export const isServerSilent = () => isSilent

export function watchServerSilence(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
