import * as z from 'zod'
import { isLinkMethod } from '../../../src/services/payments/payment-methods.ts'
import { HttpError } from '../edge-function.ts'
import { defineJob } from '../jobs/job.ts'
import { askCustomProvider, recordOutput } from './custom-provider.ts'
import { PAYMENT_ACCOUNTS } from './directory.ts'
import { type PayingStore, payingStore } from './store.ts'

interface Followed {
  storeId: string
  provider: string
  reference: string
  isOpen: boolean
  /** How long ago it was asked for. */
  minutes: number
}

/**
 * Records what a payment has brought that no webhook reported and no till waits for any more. True while the provider
 * holds the customer's money for review.
 */
async function checkProvider(store: PayingStore, { provider, reference }: Followed): Promise<boolean> {
  // A merchant's own provider may be called "mpesa".
  const own = provider === 'mpesa_api' ? 'mpesa' : isLinkMethod(provider) && provider
  if (own) {
    const outcome = await PAYMENT_ACCOUNTS[own].check(store, reference)
    return outcome?.state === 'refused' && outcome.isHeld === true
  }
  const output = await askCustomProvider(store, provider, 'status', { reference })
  if (output) await recordOutput(store, provider, reference, output)
  return false
}

const DAY = 24 * 60
/** A payment that nobody accepts goes back to the customer after 30 days. */
const LONGEST_MINUTES = 31 * DAY

/** Finds a payment that came after its till had given up, and tells the store of one that has no sale. */
export const followUp = defineJob({
  name: 'payments.follow-up',
  payload: z.object({ paymentId: z.string() }),
  run: async ({ paymentId }, { backend }) => {
    const { database } = backend
    const [payment] = await database.query<Followed>(
      `select store_id as "storeId", provider, reference, num_nonnulls(paid_at, refusal) = 0 as "isOpen",
         extract(epoch from app.now() - created_at)::float8 / 60 as minutes
       from app.payments where id = $1`,
      [paymentId],
    )
    if (payment?.isOpen && payment.minutes < LONGEST_MINUTES) {
      const askAgainAfter = (minutes: number) =>
        database.query('select app.follow_payment($1, $2, make_interval(mins => $3))', [
          paymentId,
          payment.storeId,
          // M-Pesa may still be at work when it is first asked, and the till gives up after three minutes.
          payment.minutes < 2 ? 1 : Math.ceil(Math.max(10, minutes)),
        ])
      // Asked less and less often; a payment that is found is looked at again for its sale.
      await askAgainAfter(payment.minutes)
      const store = await payingStore(backend, payment.storeId)
      const isHeld = await checkProvider(store, payment).catch((error: unknown) => {
        // Its keys may be missing, or it is down: it is asked again.
        if (!(error instanceof HttpError)) throw error
        return false
      })
      if (isHeld) await askAgainAfter(Math.min(payment.minutes, DAY))
    } else await database.query('select app.notify_if_unclaimed($1)', [paymentId])
  },
})
