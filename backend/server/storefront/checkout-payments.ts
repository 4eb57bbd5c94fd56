import { randomBytes } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { tellOperatorsDaily } from '../operator/tell-operators.ts'
import type { RefundList, VerifiedTransaction } from '../payments/paystack.ts'
import { callProvider } from '../providers/call-provider.ts'
import { isRefusedAccount, ProviderError } from '../providers/provider-error.ts'

/** A declined payment is kept as open: the shopper may try again under the same reference. */
type PaymentStatus = 'open' | 'declined' | 'applied' | 'refund_due' | 'refunded'

const REFERENCE_PREFIX = 'MKT-'
export const makePaymentReference = () => `${REFERENCE_PREFIX}${randomBytes(16).toString('hex')}`

/** A payment made with the public key is only found with the secret key of the same environment. */
export function canTakePayments({ settings }: Backend): boolean {
  const keys = [settings.platformPaystackPublicKey, settings.platformPaystackSecretKey]
  const environments = keys.flatMap((key) => /^[ps]k_(test|live)_/.exec(key ?? '')?.[1] ?? [])
  return keys.every(Boolean) && new Set(environments).size < 2
}

const notSetUp = () => new HttpError('not_configured', 'Payments are not set up here yet.', 503)

export function requireProcessor(backend: Backend): void {
  if (canTakePayments(backend)) return
  console.error(
    'A payment was refused: set PLATFORM_PAYSTACK_PUBLIC_KEY and PLATFORM_PAYSTACK_SECRET_KEY to take payments, both for tests or both live.',
  )
  throw notSetUp()
}

async function callPaystack<Data>(backend: Backend, path: string, json?: object): Promise<Data> {
  requireProcessor(backend)
  const bearer = backend.settings.platformPaystackSecretKey ?? ''
  return (await callProvider<{ data: Data }>(backend, 'paystack', path, { bearer, json })).data
}

/** The secret key that the processor has accepted, until it refuses it. */
let acceptedKey: string | null = null

/** Null for a reference that the processor has never seen: its window was not opened. */
async function findTransaction(backend: Backend, reference: string) {
  const key = backend.settings.platformPaystackSecretKey
  try {
    const transaction = await callPaystack<VerifiedTransaction>(
      backend,
      `/transaction/verify/${encodeURIComponent(reference)}`,
    )
    acceptedKey = key
    return transaction
  } catch (error) {
    if (isRefusedAccount(error)) acceptedKey = null
    if (!(error instanceof ProviderError) || ![400, 404].includes(error.providerStatus ?? 0)) throw error
    acceptedKey = key
    return null
  }
}

/** Until somebody sets another key nobody can buy. */
const tellOfRefusedKey = (backend: Backend) =>
  tellOperatorsDaily(backend, 'money_movement', 'refused payment key', {
    subject: 'Nobody can pay in the storefront',
    text: [
      'The payment processor refuses the platform’s secret key, so the checkout takes no orders.',
      'Set PLATFORM_PAYSTACK_SECRET_KEY to a valid key and start the program again.',
    ],
  })

/** A shopper is waiting, and an answer that comes later still counts for the next one. */
const LONGEST_KEY_CHECK_MS = 3000

/**
 * With a mistyped or revoked secret key, shoppers could still pay by the public one, and no order would count as paid.
 * `reference` is that of a payment which is about to begin.
 */
export async function requireAcceptedKey(backend: Backend, reference: string): Promise<void> {
  if (acceptedKey && acceptedKey === backend.settings.platformPaystackSecretKey) return
  try {
    await Promise.race([
      findTransaction(backend, reference),
      wait(LONGEST_KEY_CHECK_MS, undefined, { ref: false }),
    ])
  } catch (error) {
    // A processor that can't be asked right now may have taken the payment by the time it is looked up.
    if (!isRefusedAccount(error)) return
    console.error(
      'A payment was refused: the payment processor does not accept PLATFORM_PAYSTACK_SECRET_KEY.',
    )
    await tellOfRefusedKey(backend)
    throw notSetUp()
  }
}

/** After a restored backup the processor has payments whose orders are gone. */
export const isOrderLost = async (backend: Backend, reference: string): Promise<boolean> =>
  reference.startsWith(REFERENCE_PREFIX) &&
  !(await backend.database.query('select from app.checkout_payments where reference = $1', [reference]))
    .length &&
  (await findTransaction(backend, reference))?.status === 'success'

/** Asks the processor about a reference, and takes in what was paid under it. */
export async function settlePayment(backend: Backend, reference: string): Promise<PaymentStatus> {
  const transaction = await findTransaction(backend, reference)
  if (transaction?.reference !== reference) return 'open'
  if (transaction.status === 'failed') return 'declined'
  if (transaction.status !== 'success') return 'open'
  // An account can have its customers bear the processor's fee, which then comes on top.
  const amount = Math.min(transaction.amount, transaction.requested_amount || transaction.amount)
  const [payment] = await backend.database.query<{ status: PaymentStatus }>(
    'select app.apply_checkout_payment($1, $2::numeric, $3, $4) as status',
    [reference, amount, transaction.currency, transaction.paidAt ?? null],
  )
  return payment?.status ?? 'open'
}

/** Finds payments that no browser reported: a closed tab, or a phone prompt approved after the window closed. */
export async function settleOpenPayments(backend: Backend, checkoutId: string): Promise<PaymentStatus[]> {
  const payments = await backend.database.query<{ reference: string }>(
    `select reference from app.checkout_payments where checkout_id = $1 and status = 'open' order by created_at`,
    [checkoutId],
  )
  const statuses: PaymentStatus[] = []
  for (const { reference } of payments) statuses.push(await settlePayment(backend, reference))
  return statuses
}

/** Whether the processor is sending a payment back, which may take days. Until then the payment still counts as made. */
async function isBeingRefunded(backend: Backend, reference: string): Promise<boolean> {
  const refunds = await callPaystack<RefundList['data']>(backend, '/refund?perPage=100')
  return refunds.some(
    ({ transaction_reference, status, amount, transaction_amount }) =>
      transaction_reference === reference &&
      amount === transaction_amount &&
      !['failed', 'needs-attention'].includes(status),
  )
}

/** Sends a whole payment back. The processor refuses a second refund, so a retry looks first. */
export async function refundPayment(backend: Backend, reference: string): Promise<void> {
  const transaction = await findTransaction(backend, reference)
  if (!transaction)
    throw new Error(`Payment ${reference} is due a refund, but the processor does not know it.`)
  if (transaction.status === 'success')
    await callPaystack(backend, '/refund', { transaction: reference }).catch(async (failure) => {
      // It refuses what an earlier attempt has achieved whose answer was lost.
      if (!(await isBeingRefunded(backend, reference).catch(() => false))) throw failure
    })
  await backend.database.query(`update app.checkout_payments set status = 'refunded' where reference = $1`, [
    reference,
  ])
}
