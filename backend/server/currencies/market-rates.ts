/*
 * Fetches a currency's rates from the configured service or a public default. An answer that isn't
 * JSON or has no record under `rates` gives an empty object; the values stay unchecked for the
 * caller.
 */
import type { Backend } from '../backend.ts'
import { isRecord } from '../json.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'

/** What one unit of a currency buys of each other one. */
export async function marketRates(backend: Backend, currency: string): Promise<Record<string, unknown>> {
  const service = backend.settings.client.exchangeRatesUrl ?? 'https://open.er-api.com'
  const response = await guardedFetch(backend, `${service}/v6/latest/${encodeURIComponent(currency)}`)
  const answer: unknown = await response.json().catch(() => null)
  return isRecord(answer) && isRecord(answer.rates) ? answer.rates : {}
}
