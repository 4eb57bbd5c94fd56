import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { callProvider } from '../providers/call-provider.ts'
import { ProviderError, withoutReason } from '../providers/provider-error.ts'
import { stripeUnits } from './money.ts'

export const minorUnits = (amount: number, currency: string) =>
  String(Math.round(amount * stripeUnits(currency)))

/** The platform's own key, or a refusal that names the feature which needs it. Merchants read it, so only the log names the setting. */
export function requirePlatformStripeKey({ settings }: Backend, feature: string): string {
  if (settings.platformStripeKey) return settings.platformStripeKey
  console.error(`${feature} was refused: PLATFORM_STRIPE_SECRET_KEY is not set.`)
  const message = `${feature} needs a payment processor, which the platform has not set up yet.`
  throw new HttpError('no_processor', message, 409)
}

/** Without it each account is answered by the version of the day on which it was opened. */
const STRIPE_VERSION = '2026-12-16.endive'

/** A feature's client of Stripe under the platform's key. A call with a form is a POST. The log names the subject. */
export const platformStripe =
  (feature: string, subject = `${feature}:`) =>
  async <Answer>(backend: Backend, path: string, form?: Record<string, string>, idempotencyKey?: string) =>
    callProvider<Answer>(backend, 'stripe', `/v1/${path}`, {
      bearer: requirePlatformStripeKey(backend, feature),
      form,
      headers: {
        'stripe-version': STRIPE_VERSION,
        ...(idempotencyKey && { 'idempotency-key': idempotencyKey }),
      },
    }).catch(withoutReason('The payment processor could not complete this.', subject))

/**
 * Whether the processor has answered such a call, and said no. A key in use, a limit or a wrong credential is no answer to
 * that.
 */
export const isRefused = ({ cause }: Error) =>
  cause instanceof ProviderError && [400, 402, 403, 404].includes(cause.providerStatus ?? 0)
