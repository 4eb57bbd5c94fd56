import { HttpError } from '../edge-function.ts'
import { isUuid } from '../uuid.ts'
import { recordPayment } from './money.ts'
import { isPushPaid } from './mpesa.ts'
import type { PaymentAccount } from './payment-account.ts'
import type { PayingStore } from './store.ts'

/** Records a push that was paid though M-Pesa's report of it never came. Without an answer to it, M-Pesa knows no name of ours. */
async function checkPush(store: PayingStore, reference: string): Promise<undefined> {
  if (!isUuid(reference) && (await isPushPaid(store, reference)))
    await recordPayment(store, 'mpesa_api', reference, {})
}

export const mpesa: PaymentAccount = { check: checkPush }

/** Asks what became of the pushes of a checkout that have no outcome, before it sends another. */
export async function checkEarlierPushes(store: PayingStore, checkoutKey: unknown): Promise<void> {
  if (!isUuid(checkoutKey)) return
  const open = await store.backend.database.query<{ reference: string }>(
    `select reference from app.payments
     where store_id = $1 and checkout_key = $2 and provider = 'mpesa_api' and num_nonnulls(paid_at, refusal) = 0`,
    [store.id, checkoutKey],
  )
  for (const { reference } of open) {
    await checkPush(store, reference).catch((error: unknown) => {
      // It is still open, or M-Pesa doesn't answer.
      if (!(error instanceof HttpError)) throw error
    })
  }
}
