/*
 * Sends errors of the page to the backend as log entries. The window listeners turn an uncaught
 * error or a rejected promise into a message with details, `reportCapturedError` drops repeats and
 * surplus, and `logSystemError` makes the call; code that calls the latter directly bypasses those
 * limits. The counters and the map of recent failures belong to the module, so both listeners
 * share them until the page is reloaded. Failures while reporting are swallowed, so that reporting
 * adds no error of its own.
 */
import { backendClient, getGlobalStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'

const LONGEST_DETAIL = 3500
const LONGEST_STACK = 2000
const REPEAT_PAUSE_MS = 30_000
const WINDOW_MS = 60_000
const REPORTS_A_WINDOW = 20

interface ReportOptions {
  code?: string
  detail?: unknown
  storeId?: string
  environment?: string
}

function isLocalPage(): boolean {
  const host = globalThis.location?.hostname ?? ''
  return host === 'localhost' || host === '127.0.0.1' || /^(192\.168|10|172)\./.test(host)
}

/**
 * Circular data and BigInts make `JSON.stringify` throw, and its undefined for a function makes
 * `JSON.parse` throw. Those values end as plain text like a string does, and only such text is
 * cut.
 */
function jsonSafe(detail: unknown): Json {
  if (typeof detail !== 'string') {
    try {
      return JSON.parse(JSON.stringify(detail))
    } catch {}
  }
  return String(detail).slice(0, LONGEST_DETAIL)
}

/** Reports an error to the backend. Never throws, and does nothing in local development. */
export async function logSystemError(
  source: string,
  message: string,
  { code, detail, storeId, environment }: ReportOptions = {},
): Promise<void> {
  if (isLocalPage()) {
    console.warn(`[dev] system error not logged (${source}):`, message, detail ?? '')
    return
  }
  try {
    await backendClient.rpc('log_system_error', {
      p_source: source,
      p_message: message,
      p_error_code: code ?? null,
      p_detail: detail == null ? null : { detail: jsonSafe(detail) },
      p_store_id: storeId ?? getGlobalStoreContext(),
      p_environment: environment ?? null,
    })
  } catch {}
}

const reportedAt = new Map<string, number>()
let windowStart = Number.NEGATIVE_INFINITY
let reportsInWindow = 0

/** The error's fingerprint: without URLs, line numbers or query strings. */
function failureKey(source: string, message: string, stack: unknown): string {
  // `at load (app.js:10:5)` becomes `at load (app.js)`, so the same failure keeps its key when
  // only the position differs.
  const text = `${message} ${typeof stack === 'string' ? stack : ''}`
    .replace(/https?:\/\/[^\s)]+/g, '')
    .replace(/:\d+:\d+/g, '')
    .replace(/\?[^\s)]*/g, '')
  return `${source}|${text}`.slice(0, 300)
}

/** Reports an uncaught error, rate-limited. */
export function reportCapturedError(source: string, message: string, detail: Record<string, unknown>): void {
  try {
    // Unlike `Date.now()`, this doesn't jump when the device's clock is set, which would stretch
    // or cut short the pauses.
    const now = performance.timeOrigin + performance.now()
    if (now - windowStart > WINDOW_MS) {
      windowStart = now
      reportsInWindow = 0
    }
    const key = failureKey(source, message, detail.stack)
    const last = reportedAt.get(key)
    // A dropped report doesn't renew its time, so a constant failure still gets through now and
    // then: of three at 0, 10 and 31 seconds, the first and the last are sent.
    if (reportsInWindow >= REPORTS_A_WINDOW || (last !== undefined && now - last < REPEAT_PAUSE_MS)) return
    reportedAt.set(key, now)
    // Entries older than the pause no longer hold anything back, so dropping them changes no
    // decision and keeps the map from growing.
    if (reportedAt.size > 200) {
      for (const [reportedText, at] of reportedAt)
        if (now - at >= REPEAT_PAUSE_MS) reportedAt.delete(reportedText)
    }
    reportsInWindow += 1
    void logSystemError(source, message.slice(0, 500), {
      detail: { ...detail, path: globalThis.location?.pathname },
    })
  } catch {}
}

function getErrorMessage(reason: unknown): string {
  if (reason instanceof Error) return reason.message
  if (typeof reason === 'string') return reason
  try {
    // `JSON.stringify` gives undefined for undefined itself. The empty text then lets the caller
    // put its general message in place.
    return (JSON.stringify(reason) ?? '').slice(0, 400)
  } catch {
    return String(reason)
  }
}

const nameAndStack = (error: unknown) =>
  error instanceof Error
    ? { code: error.name, stack: error.stack?.slice(0, LONGEST_STACK) ?? '' }
    : { stack: '' }

let installed = false

/** Reports uncaught errors and unhandled rejections for as long as the page lives. */
export function installGlobalErrorCapture(): void {
  // Each call would make new listener functions, so the browser would add them again and handle
  // every error twice.
  if (installed || typeof window === 'undefined') return
  installed = true
  window.addEventListener('error', (event) => {
    const error: unknown = event.error
    if (!event.message && !error) return
    const message = (error instanceof Error && error.message) || event.message
    reportCapturedError('window:error', message || 'Uncaught error', {
      message,
      ...nameAndStack(error),
      source_file: event.filename,
      line: event.lineno,
    })
  })
  window.addEventListener('unhandledrejection', (event) => {
    const message = getErrorMessage(event.reason) || 'Unhandled promise rejection'
    reportCapturedError('promise:unhandled', message, { message, ...nameAndStack(event.reason) })
  })
}
