/*
 * Opens a store's payout account when one is first needed, links to its onboarding page, and
 * copies its state from Stripe into the store's row. What Stripe answers about an account goes
 * through one function that writes the row and returns the same values. A stored id is reused, so
 * onboarding can be resumed with the same account.
 */
import type Stripe from 'stripe'
import type { Backend } from '../backend.ts'
import { platformStripe } from './platform-stripe.ts'

// A seller's payout account is a Stripe Connect account under the platform's own key.

export type ConnectAccount = Pick<
  Stripe.Account,
  'id' | 'charges_enabled' | 'payouts_enabled' | 'details_submitted'
>

const ask = platformStripe('A payout account')

async function storedAccountId({ database }: Backend, storeId: string) {
  const [store] = await database.query<{ id: string | null }>(
    'select stripe_connect_account_id as id from stores where id = $1',
    [storeId],
  )
  return store?.id
}

async function remember({ database }: Backend, storeId: string, account: ConnectAccount) {
  const { id, charges_enabled, payouts_enabled, details_submitted } = account
  // Charges without payouts, for example, give "restricted" once the details are submitted and
  // "pending" before that.
  const status = charges_enabled && payouts_enabled ? 'active' : details_submitted ? 'restricted' : 'pending'
  // A row without an account takes this id and a row with the same id is updated; one that holds
  // another id stays as it is.
  await database.query(
    `update stores set stripe_connect_account_id = $2, stripe_connect_status = $3,
       stripe_connect_charges_enabled = $4, stripe_connect_payouts_enabled = $5
     where id = $1 and coalesce(stripe_connect_account_id, $2) = $2`,
    [storeId, id, status, charges_enabled, payouts_enabled],
  )
  return { account_id: id, status, charges_enabled, payouts_enabled }
}

export async function refreshPayoutAccount(backend: Backend, storeId: string) {
  const id = await storedAccountId(backend, storeId)
  // A store without an account is answered without asking Stripe.
  if (!id) return { account_id: null, status: null, charges_enabled: false, payouts_enabled: false }
  return remember(backend, storeId, await ask<ConnectAccount>(backend, `accounts/${encodeURIComponent(id)}`))
}

/** The idempotency key keeps two windows from opening an account each. */
async function openAccount(backend: Backend, storeId: string): Promise<string> {
  const form = { type: 'express' satisfies Stripe.AccountCreateParams.Type, 'metadata[store_id]': storeId }
  const account = await ask<ConnectAccount>(backend, 'accounts', form, `payout-account-${storeId}`)
  return (await remember(backend, storeId, account)).account_id
}

export async function payoutOnboardingUrl(backend: Backend, storeId: string, back: URL, again: URL) {
  // The account is settled before the link is requested, since a link belongs to one account.
  // Links expire, and Stripe then sends the seller to refresh_url, which has to lead to a new
  // link.
  const { url } = await ask<Pick<Stripe.AccountLink, 'url'>>(backend, 'account_links', {
    account: (await storedAccountId(backend, storeId)) ?? (await openAccount(backend, storeId)),
    type: 'account_onboarding',
    return_url: back.href,
    refresh_url: again.href,
  } satisfies Stripe.AccountLinkCreateParams)
  return url
}
