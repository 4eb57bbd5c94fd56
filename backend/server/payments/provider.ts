/*
 * Holds the addresses and labels of the payment providers, and sends requests to them.
 * `askProvider` reads neither table: it takes a finished URL and a label, and turns both silence
 * and refusal into an `HttpError` with status 502.
 */
import { HttpError } from '../edge-function.ts'
import type { ProviderName } from './provider-name.ts'

/** The providers' published addresses; the second takes no real money. */
const ADDRESSES: Record<ProviderName, { live: string; test: string }> = {
  stripe: { live: 'https://api.stripe.com', test: 'https://api.stripe.com' },
  paypal: { live: 'https://api-m.paypal.com', test: 'https://api-m.sandbox.paypal.com' },
  paystack: { live: 'https://api.paystack.co', test: 'https://api.paystack.co' },
  mpesa: { live: 'https://api.safaricom.co.ke', test: 'https://sandbox.safaricom.co.ke' },
}

export const PROVIDER_LABELS: Record<ProviderName, string> = {
  stripe: 'Stripe',
  paypal: 'PayPal',
  paystack: 'Paystack',
  mpesa: 'M-Pesa',
}

const TIMEOUT_MS = 20_000

export const addressOf = (provider: ProviderName, isLive: boolean): string =>
  ADDRESSES[provider][isLive ? 'live' : 'test']

interface ProviderRequest {
  method?: 'GET' | 'POST'
  headers?: Record<string, string>
  body?: string
}

/** What a provider says of itself when it refuses: each has its own place for it. */
function reasonIn(answer: unknown): string | undefined {
  if (typeof answer !== 'object' || answer === null) return undefined
  const said: Record<string, unknown> = { ...answer }
  const nested = typeof said.error === 'object' && said.error !== null ? { ...said.error } : {}
  // The first text that isn't empty wins. For { error: "invalid_client", error_description: "Bad
  // key" } the error is no object, so nothing is nested and the result is "Bad key".
  const texts = [
    'message' in nested ? nested.message : undefined,
    said.message,
    said.errorMessage,
    said.error_description,
  ]
  return texts.find((text): text is string => typeof text === 'string' && text !== '')
}

/** Asks a provider and gives its answer, or refuses in its own words. */
export async function askProvider<Answer>(
  label: string,
  url: string,
  { method = 'POST', headers, body }: ProviderRequest,
): Promise<Answer> {
  let response: Response
  let answer: unknown
  try {
    response = await fetch(url, { method, headers, body, signal: AbortSignal.timeout(TIMEOUT_MS) })
    // A body that isn't JSON becomes null instead of counting as unreachable, so a refusal with an
    // HTML page still reaches the check below and is reported by its status. A successful answer
    // without a body gives the caller null.
    answer = await response.json().catch(() => null)
  } catch {
    throw new HttpError('provider_unreachable', `${label} does not answer. Please try again.`, 502)
  }
  // `fetch` doesn't throw on a 4xx or 5xx status, so refusals have to be found here.
  if (!response.ok) {
    const reason = reasonIn(answer) ?? `status ${response.status}`
    throw new HttpError('provider_refused', `${label} refused: ${reason}`, 502)
  }
  return answer as Answer
}
