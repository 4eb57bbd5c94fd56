/*
 * Finds a store's extensions and runs one of them on an event. runExtension completes the event,
 * opens the network and passes both to execute, which picks the engine and turns the extension's
 * failures into a status. The run is then recorded, and the caller gets the same result. The log
 * lines are one array that the engine, execute and runExtension add to.
 */
import { randomUUID } from 'node:crypto'
import type { ExtensionTestResult } from '../../../src/services/integrations/extension-catalogue.ts'
import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { HttpError } from '../edge-function.ts'
import { logFailure } from '../log.ts'
import { openNetwork } from './network.ts'
import { runRecipe } from './recipe.ts'
import { callEndpoint } from './remote.ts'
import { type ExtensionEvent, type RunContext, RunFailure, type RunnableExtension } from './run-context.ts'
import { runInSandbox } from './sandbox.ts'

/**
 * Used when neither the caller nor the extension sets a timeout; is_sync chooses the shorter one
 * below.
 */
const BACKGROUND_TIMEOUT_MS = 15_000
const CHECKOUT_TIMEOUT_MS = 5000
const KEPT_OUTPUT_LENGTH = 20_000
const MAX_LOG_LINES = 100

export type EventInput = Pick<ExtensionEvent, 'type' | 'data'> & Partial<ExtensionEvent>

/**
 * `agencyApps` and `condition` become part of the SQL text, so they must never carry outside
 * input; that belongs in `values`. For an agency's app, the agency's code, endpoint and secret
 * take precedence over the row's, and the row is left out if the app isn't among `agencyApps`.
 * Without a provider_name, the name "My Pay!" gives the provider my_pay.
 */
const find = (backend: Backend, storeId: string, agencyApps: string, condition: string, values: unknown[]) =>
  backend.database.query<RunnableExtension>(
    `select e.*, coalesce(a.code, e.code) as code, coalesce(a.endpoint_url, e.endpoint_url) as endpoint_url,
       coalesce(a.endpoint_secret_vault_id, e.endpoint_secret_vault_id) as endpoint_secret_vault_id,
       coalesce(nullif(e.manifest ->> 'provider_name', ''), trim(both '_' from regexp_replace(lower(e.name), '[^a-z0-9]+', '_', 'g'))) as provider
     from merchant_extensions e left join ${agencyApps} a on a.id = e.agency_extension_id
     where e.store_id = $1 and (e.agency_extension_id is null or a.id is not null) and ${condition}
     order by e.created_at, e.id`,
    [storeId, ...values],
  )

/** A store's extensions that meet `condition`, which is SQL of our own over `e` with `values` from $2 on. */
export const findExtensions = (backend: Backend, storeId: string, condition: string, ...values: unknown[]) =>
  find(backend, storeId, 'app.agency_apps_of($1)', condition, values)

/** All that the store takes payments through, or did before it chose another or left its agency. */
export const findPaymentProviders = (backend: Backend, storeId: string) =>
  find(backend, storeId, 'app.payment_apps_of($1)', `e.provides = 'PaymentProvider'`, [])

/**
 * Counts levels of objects and arrays: with a depth of 1, {a: 5} is within it and {a: {}} is too
 * deep. Stopping at the depth also ends the search on a value that contains itself.
 */
export const isNestedDeeperThan = (depth: number, value: unknown): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (depth === 0 || Object.values(value).some((inner) => isNestedDeeperThan(depth - 1, inner)))

interface Outcome extends Omit<ExtensionTestResult, 'log'> {
  /** The extension's own server gave no answer, or said that it isn't working. */
  isOutage?: boolean
}

async function execute(context: RunContext): Promise<Outcome> {
  const { tier, execution } = context.extension
  // The tier decides first, so a declarative extension runs as a recipe whatever its execution
  // says.
  const engine = tier === 'declarative' ? runRecipe : execution === 'remote' ? callEndpoint : runInSandbox
  try {
    const output = await engine(context)
    if (isNestedDeeperThan(30, output)) throw new RunFailure('The result is nested too deeply.')
    return { status: 'ok', output }
  } catch (error) {
    // An HttpError counts as an outage just when callEndpoint threw it and it is marked temporary.
    // A recipe's failed request is an ordinary error and isn't repeated.
    if (error instanceof HttpError)
      return {
        status: error.code === 'timeout' ? 'timeout' : 'error',
        error: error.message,
        isOutage: engine === callEndpoint && 'isTemporary' in error && error.isTemporary === true,
      }
    // JavaScript throws this when the stack or a string grows past its limit, as deeply nested
    // data can make it do.
    if (error instanceof RangeError)
      return { status: 'error', error: 'The data is too large or nested too deeply.' }
    // Anything else is not the extension's doing. It passes through runExtension as an exception,
    // and no run is recorded.
    if (!(error instanceof RunFailure)) throw error
    if (error.status !== 'skipped') return { status: error.status, error: error.message.slice(0, 2000) }
    // The reason for skipping goes to the log and not into `error`, which is why callExtension
    // falls back on the last log line.
    context.log(error.message)
    return { status: 'skipped' }
  }
}

/** PostgreSQL's jsonb takes neither NUL nor half of a surrogate pair. */
const storable = (value: object) =>
  JSON.stringify(value).replace(/(\\\\)|\\u(?:0000|d[89a-f][0-9a-f]{2})/g, '$1')

export async function recordRun(
  backend: Backend,
  extensionId: string,
  event: Pick<ExtensionEvent, 'id' | 'type' | 'environment'>,
  { durationMs, output, ...result }: ExtensionTestResult & { willRepeat?: boolean },
  subject?: string,
): Promise<void> {
  // A run without output counts as null, since JSON.stringify would return undefined and have no
  // length.
  const text = JSON.stringify(output ?? null)
  // An output of more than 20,000 characters is kept as the start of its JSON text, no longer as
  // an object. The cut can split a surrogate pair, so storable has to work on the finished record.
  // A sandbox run is stored without a trigger.
  const run = storable({
    ...result,
    id: randomUUID(),
    extension_id: extensionId,
    environment: event.environment,
    trigger: event.environment === 'sandbox' ? null : event.type,
    event_id: event.id,
    subject,
    duration_ms: durationMs,
    output: text.length > KEPT_OUTPUT_LENGTH ? `${text.slice(0, KEPT_OUTPUT_LENGTH)}…` : output,
  })
  // A failure here would have the extension do its work again.
  await throughOutage(() =>
    backend.database.query('select app.record_extension_run($1::text::jsonb)', [run]),
  ).catch((error) => logFailure('record of an extension run', error))
}

/** Runs an extension once and records the run. What the extension does wrong is a result, not an exception. */
export async function runExtension(
  backend: Backend,
  extension: RunnableExtension,
  input: EventInput,
  options: { timeoutMs?: number; subject?: string; mayRepeat?: boolean } = {},
): Promise<ExtensionTestResult & { willRepeat?: boolean }> {
  // An id passed in is kept, so that a repeated delivery can be recognised; otherwise a new one is
  // made. The store comes from the extension, whatever the input says.
  const event: ExtensionEvent = {
    id: input.id ?? randomUUID(),
    type: input.type,
    store_id: extension.store_id,
    environment: input.environment ?? 'production',
    created_at: input.created_at ?? new Date().toISOString(),
    data: input.data,
  }
  // The caller's timeout wins over the extension's own, as when quoteOwnTax passes the time it can
  // spare.
  const timeoutMs =
    options.timeoutMs ??
    extension.timeout_ms ??
    (extension.is_sync ? CHECKOUT_TIMEOUT_MS : BACKGROUND_TIMEOUT_MS)
  const lines: string[] = []
  const log = (line: string) => void (lines.length < MAX_LOG_LINES && lines.push(line.slice(0, 2000)))
  // Secrets are read before the timing begins, so durationMs covers just the engine's work.
  const network = await openNetwork(backend, extension.secret_refs ?? [], timeoutMs)
  const began = performance.now()
  const { isOutage, ...outcome } = await execute({ backend, extension, event, network, timeoutMs, log })
  // An outage is repeated just where the caller allows it. The caller does the sending again; here
  // it is merely reported.
  const willRepeat = isOutage && options.mayRepeat
  if (willRepeat) log('The event is sent again later.')
  const result = {
    ...outcome,
    durationMs: Math.round(performance.now() - began),
    log: lines,
    ...(willRepeat && { willRepeat }),
  }
  await recordRun(backend, extension.id, event, result, options.subject)
  return result
}
