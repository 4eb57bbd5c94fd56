/*
 * Provides the operations for a store's Meta ads connection, split into reads and writes, with the
 * shared rule operations spread into each. Connecting goes in steps: authorize_url starts the
 * sign-in, exchange stores a token, and select_account records the account and pixel. Campaigns
 * and performance can be read only after the last step, because both go through metaCustomerOf.
 * The token is kept as a credential, while the connection state and the chosen ids live in the ad
 * settings.
 */
import * as z from 'zod'
import { HttpError, parseBody } from '../edge-function.ts'
import { forgetCredential, keepCredential } from '../integrations/connector-settings.ts'
import { appOf, NotConnected } from '../oauth/connection.ts'
import { OAUTH_PROVIDERS } from '../oauth/directory.ts'
import { callProvider } from '../providers/call-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'
import type { AdStore } from './ad-account.ts'
import { type Operations, redeemSignIn, startSignIn } from './ad-operations.ts'
import { readAdSettings, saveAdSettings } from './ad-settings.ts'
import { decideHeldChange, listHeldChanges } from './held-changes.ts'
import {
  callMeta,
  listMeta,
  META_TOKEN,
  metaAccount,
  metaCampaigns,
  metaCustomerOf,
  metaPerformance,
} from './meta-client.ts'
import { ruleReads, ruleWrites } from './rules.ts'

const SIGN_IN = { platform: 'meta', provider: 'meta_ads', prefix: 'meta' } as const
/**
 * Spread into the settings on connecting and on disconnecting, so an account chosen under an
 * earlier sign-in does not carry over to a new token.
 */
const NO_ACCOUNT = { ad_account_id: null, business_id: null, pixel_id: null }

const accountsOf = (store: AdStore) => listMeta(store, 'me', 'adaccounts', ['id', 'name', 'currency'])

/**
 * The page must stay able to switch rules off and to disconnect: where Meta withholds a list, as before it approves the
 * app, and in an outage once there is an ad account.
 */
const noneIfUnavailable = (account?: string | null) => (error: unknown) => {
  // Without an account, only a refusal becomes an empty list, so a rate limit still surfaces as
  // provider_busy. With an account, any ProviderError does. Other errors are rethrown in both
  // cases.
  if (error instanceof ProviderError && (account || error.code === 'provider_refused')) return []
  throw error
}

/**
 * Serves both trades in exchange; the grant decides which one. It bypasses callMeta because the
 * app's id and secret authenticate this request, not a stored token.
 */
async function requestToken(store: AdStore, grant: Record<string, string>): Promise<string> {
  const { clientId, clientSecret } = await appOf({ ...store, provider: 'meta_ads' })
  const { access_token } = await callProvider<{ access_token?: string }>(
    store.backend,
    ...OAUTH_PROVIDERS.meta_ads.token,
    {
      form: { client_id: clientId, client_secret: clientSecret, ...grant },
    },
  )
  if (!access_token) throw new HttpError('provider_refused', 'Meta sent no token.', 502)
  return access_token
}

export const metaReads: Operations = {
  ...ruleReads('meta'),
  list_held_changes: async (store) => ({ changes: await listHeldChanges(store, 'meta') }),
  async list_accounts(store) {
    const { connected, ad_account_id, pixel_id } = await readAdSettings(store, 'meta')
    // Only the connection is required here: the account is picked from this very list, so
    // metaCustomerOf would refuse too early.
    if (!connected) throw new NotConnected('meta_ads')
    // Each list has its own catch, so one that is withheld leaves the other intact.
    const [businesses, accounts] = await Promise.all(
      [listMeta(store, 'me', 'businesses', ['id', 'name']), accountsOf(store)].map((list) =>
        list.catch(noneIfUnavailable(ad_account_id)),
      ),
    )
    return { ad_account_id, pixel_id, accounts, businesses }
  },
  listCampaigns: async (store) => ({ campaigns: await metaCampaigns(await metaCustomerOf(store)) }),
  async getPerformance(store, call) {
    const { datePreset } = parseBody(call, z.object({ datePreset: z.string().max(30).default('last_30d') }))
    const customer = await metaCustomerOf(store)
    return {
      rows: await metaPerformance(customer, datePreset),
      currency: await metaAccount(customer).currency(),
    }
  },
}

export const metaWrites: Operations = {
  ...ruleWrites('meta'),
  decide_held_change: (store, call) => decideHeldChange(store, 'meta', call),
  accept_aup: (store) => saveAdSettings(store, 'meta', { terms_accepted_at: new Date().toISOString() }),
  authorize_url: (store, call) => startSignIn(store, call, SIGN_IN),
  /** Meta has no refresh tokens: the short-lived token is traded for one that lasts about two months. */
  async exchange(store, call) {
    // The first token is only the input of the second trade and is not stored.
    const fb_exchange_token = await requestToken(store, await redeemSignIn(store, call, SIGN_IN))
    const token = await requestToken(store, { grant_type: 'fb_exchange_token', fb_exchange_token })
    // The token is stored before the settings say connected, so that callMeta can find it once
    // they do.
    await keepCredential(store.backend, store.storeId, META_TOKEN, token)
    await saveAdSettings(store, 'meta', { connected: true, ...NO_ACCOUNT })
  },
  async select_account(store, call) {
    const { ad_account_id, business_id = null } = parseBody(
      call,
      z.object({ ad_account_id: z.string(), business_id: z.string().max(40).optional() }),
    )
    // The id comes from the request, so it must be among the accounts that the token can list. A
    // failed listing is not softened to an empty one here; its error stops the choice.
    if (!(await accountsOf(store)).some(({ id }) => id === ad_account_id))
      throw new HttpError('not_found', 'Your Facebook account does not manage this ad account.', 404)
    const pixels = `${ad_account_id}/adspixels`
    // The first existing pixel is reused and one is created only where there is none, so choosing
    // the same account again adds no second pixel.
    const pixel =
      (await listMeta(store, ad_account_id, 'adspixels', ['id']))[0] ??
      (await callMeta<{ id: string }>(store, pixels, { form: { name: 'Store sales' } }))
    // reviewOf treats the account as new for 30 days from this time, and choosing an account again
    // restarts the period.
    const account_chosen_at = new Date().toISOString()
    await saveAdSettings(store, 'meta', { ad_account_id, business_id, pixel_id: pixel.id, account_chosen_at })
  },
  /** The grant is not revoked: the same person's other stores and sales channel would lose theirs. */
  async disconnect(store) {
    // Settings go first: if removing the token then fails, the store already counts as
    // disconnected.
    await saveAdSettings(store, 'meta', { connected: false, ...NO_ACCOUNT })
    await forgetCredential(store.backend.database, store.storeId, META_TOKEN)
  },
}
