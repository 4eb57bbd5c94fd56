/*
 * Sends ad actions to the `marketplace-ads` edge function and turns each refusal into an
 * `AdActionError`. That error carries the refusal's code and next free window, so a caller can
 * suggest other dates.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { readEdgeErrorBody } from '@/foundation/backend/edge-functions'
import type { AdOffer } from './ad-vocabulary'

export interface AdWindow {
  starts_at: string
  ends_at: string
}

interface Refusal {
  code?: string
  message?: string
  next_free_window?: AdWindow | null
}

export class AdActionError extends Error {
  override readonly name = 'AdActionError'
  readonly code?: string
  readonly next_free_window: AdWindow | null

  constructor(action: string, { code, message, next_free_window = null }: Refusal, cause?: unknown) {
    // `||` rather than `??`, so that an empty message also gives way to the code, and then to the
    // general sentence.
    super(message || code || `Ad action "${action}" failed.`, { cause })
    this.code = code
    this.next_free_window = next_free_window
  }
}

/** Bypasses `invokeEdgeFunction`, which would drop the free window that comes with a refused booking. */
export async function callMarketplaceAds<Answer>(action: string, params: object = {}): Promise<Answer> {
  const { data, error } = await backendClient.functions.invoke('marketplace-ads', {
    body: { action, ...params },
  })
  // A refusal can come in the body of a failed call or as `error` inside a successful answer; both
  // end up in `answer`.
  const answer: { error?: Refusal } | null = error ? await readEdgeErrorBody(error) : data
  if (error || answer?.error)
    throw new AdActionError(action, answer?.error ?? { message: getErrorMessage(error, '') }, error)
  // `Answer` is the caller's claim about the data, which is not validated here.
  return data
}

/** An operator also gets the slots and rate cards that are switched off. */
export const listAdSlots = () => callMarketplaceAds<AdOffer>('list_slots')
