/*
 * Maps the names of the Google operations that a merchant can call to their handlers, with reads
 * and writes in separate tables. Handlers check the body first, then work on the store's saved
 * settings, on Google through the client, or on both. A merchant signs in, lists the accounts,
 * chooses one and can then use the operations that need a customer. There are two separate
 * connections, ads and dm, each with its own tokens and its own flag in the settings.
 */
import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { dropTokens, exchangeCode, keepTokens } from '../oauth/tokens.ts'
import type { AdStore } from './ad-account.ts'
import { type Operations, redeemSignIn, startSignIn } from './ad-operations.ts'
import { readAdSettings, saveAdSettings } from './ad-settings.ts'
import { reportToGoogle } from './conversions.ts'
import { concludeExperiment, listExperiments, saveExperiment } from './experiments.ts'
import {
  callGoogleAds,
  describeCustomer,
  googleCampaigns,
  googleCustomerOf,
  googlePerformance,
} from './google-client.ts'
import type { AccessibleCustomers } from './google-types.ts'
import { decideHeldChange, listHeldChanges } from './held-changes.ts'
import { ruleReads, ruleWrites } from './rules.ts'

/**
 * Starting, finishing and ending a connection all use this, so they agree on the provider for a
 * target. Offline access together with the consent prompt makes Google issue a refresh token even
 * when the merchant has agreed before.
 */
function signInOf(call: EdgeCall) {
  const { target } = parseBody(call, z.object({ target: z.enum(['ads', 'dm']) }))
  return {
    platform: 'google',
    provider: target === 'ads' ? 'google_ads' : 'google_data_manager',
    prefix: target,
    parameters: { access_type: 'offline', prompt: 'consent' },
  } as const
}

/**
 * Hyphens and spaces go before the check, so 123-456-7890 is kept as 1234567890, the form that
 * request paths take.
 */
const customerNumber = z
  .string()
  .transform((text) => text.replace(/[\s-]/g, ''))
  .pipe(z.string().regex(/^\d{10}$/, 'An Ads account ID has ten digits, like 123-456-7890.'))

/**
 * The address that the merchant confirmed goes before the store's website, and only a confirmed
 * one is ready. A confirmed address that equals the website still has store_website as its source.
 */
async function storefrontOf(store: AdStore) {
  const { storefront_url } = await readAdSettings(store, 'google')
  const [row] = await store.backend.database.query<{ website: string | null }>(
    'select website from stores where id = $1',
    [store.storeId],
  )
  const url = storefront_url || row?.website
  if (!url) return null
  return { url, ready: Boolean(storefront_url), source: url === row?.website ? 'store_website' : 'merchant' }
}

export const googleReads: Operations = {
  ...ruleReads('google'),
  list_held_changes: async (store) => ({ changes: await listHeldChanges(store, 'google') }),
  // Answers from the saved settings without asking Google, so it also works for a store that isn't
  // connected.
  async health(store) {
    const settings = await readAdSettings(store, 'google')
    const reason = settings.write_disabled_reason
    return {
      ads: { connected: settings.ads_connected ?? false, customerId: settings.customer_id },
      dm: { connected: settings.dm_connected ?? false },
      aup: { accepted: Boolean(settings.terms_accepted_at) },
      guard: { writeDisabled: Boolean(reason), reason },
    }
  },
  listCampaigns: async (store) => ({ campaigns: await googleCampaigns(await googleCustomerOf(store)) }),
  async getPerformance(store, call) {
    const ranges = z.enum([
      'TODAY',
      'YESTERDAY',
      'LAST_7_DAYS',
      'LAST_14_DAYS',
      'LAST_30_DAYS',
      'THIS_MONTH',
      'LAST_MONTH',
    ])
    const { dateRange } = parseBody(call, z.object({ dateRange: ranges.default('LAST_30_DAYS') }))
    const customer = await googleCustomerOf(store)
    // Costs in these rows are raw micros of the account's currency, so the reader needs that
    // currency beside them.
    return {
      rows: await googlePerformance(customer, dateRange),
      currency: (await describeCustomer(customer)).currency,
    }
  },
  list_experiments: async (store) => ({ experiments: await listExperiments(store) }),
  get_storefront: async (store) => ({ storefront: await storefrontOf(store) }),
  async get_account_health(store) {
    // Before an account is chosen there is no health to tell, which is an ordinary answer here;
    // googleCustomerOf would throw.
    if (!(await readAdSettings(store, 'google')).customer_id) return { health: null }
    const { status = 'unknown' } = await describeCustomer(await googleCustomerOf(store))
    return {
      health: {
        is_serving: status === 'ENABLED',
        status_detail: `Google lists this account as ${status.toLowerCase()}.`,
      },
    }
  },
}

export const googleWrites: Operations = {
  ...ruleWrites('google'),
  decide_held_change: (store, call) => decideHeldChange(store, 'google', call),
  accept_aup: (store) => saveAdSettings(store, 'google', { terms_accepted_at: new Date().toISOString() }),
  authorize_url: (store, call) => startSignIn(store, call, signInOf(call)),
  async exchange(store, call) {
    const signIn = signInOf(call)
    const connection = { ...store, provider: signIn.provider }
    // The innermost call runs first: the sign-in is redeemed, its code exchanged and the tokens
    // kept. The flag follows last, so a failed exchange doesn't mark the store as connected.
    await keepTokens(connection, await exchangeCode(connection, await redeemSignIn(store, call, signIn)))
    await saveAdSettings(
      store,
      'google',
      signIn.prefix === 'ads' ? { ads_connected: true } : { dm_connected: true },
    )
  },
  async disconnect(store, call) {
    const { provider, prefix } = signInOf(call)
    // Ending the ads connection also forgets the chosen account; ending the other leaves it alone.
    // The settings change before the tokens are dropped, so the store doesn't count as connected
    // without tokens.
    const ads = { ads_connected: false, customer_id: null, manager_customer_id: null }
    await saveAdSettings(store, 'google', prefix === 'ads' ? ads : { dm_connected: false })
    await dropTokens({ ...store, provider })
  },
  // Works from the bare store, as this is how a merchant finds the customer to choose. The name
  // customers/1234567890 becomes 1234567890.
  async getAccounts(store) {
    const { resourceNames = [] } = await callGoogleAds<AccessibleCustomers>(
      store,
      'customers:listAccessibleCustomers',
    )
    return { customers: resourceNames.map((name) => name.replace('customers/', '')) }
  },
  async set_customer(store, call) {
    const body = parseBody(
      call,
      z.object({ customerId: customerNumber, managerCustomerId: customerNumber.optional() }),
    )
    // Its answer isn't used. It throws if this sign-in can't read the account, and then nothing is
    // saved.
    await describeCustomer({ ...store, customerId: body.customerId, managerId: body.managerCustomerId })
    // Compared before saving, or the two would always be equal. Conversion actions belong to one
    // account, so another account clears their IDs, while choosing the same one again or changing
    // just the manager keeps them.
    const isAnother = (await readAdSettings(store, 'google')).customer_id !== body.customerId
    await saveAdSettings(store, 'google', {
      customer_id: body.customerId,
      manager_customer_id: body.managerCustomerId ?? null,
      ...(isAnother && {
        account_chosen_at: new Date().toISOString(),
        online_action_id: null,
        in_store_action_id: null,
      }),
    })
  },
  async flush_conversions(store, call) {
    const { jobShape, productDestinationId: id } = parseBody(
      call,
      z.object({
        jobShape: z.enum(['click_conversion', 'store_sales']),
        productDestinationId: z
          .string()
          .trim()
          .regex(/^\d{1,20}$/, 'A conversion action ID is a number.'),
      }),
    )
    const inStore = jobShape === 'store_sales'
    // The ID is saved after the upload, so one that makes the upload throw doesn't replace the
    // earlier ID.
    const uploadedCount = await reportToGoogle(store, inStore, id)
    await saveAdSettings(store, 'google', inStore ? { in_store_action_id: id } : { online_action_id: id })
    return { uploaded: uploadedCount }
  },
  save_experiment: saveExperiment,
  conclude_experiment: concludeExperiment,
  async confirm_storefront(store, call) {
    // Without an address in the body, this confirms the one that storefrontOf already proposes.
    const storefrontUrl = call.body.storefront_url ?? (await storefrontOf(store))?.url
    const url = z
      .url({ protocol: /^https$/ })
      .max(2000)
      .safeParse(storefrontUrl).data
    // The parse gives undefined for a malformed address, a too long one or one with http, so a
    // store website with http can't be confirmed as it is.
    if (!url) throw new HttpError('invalid_request', 'Enter a full address that starts with https://.')
    await saveAdSettings(store, 'google', { storefront_url: url })
    return { storefront: await storefrontOf(store) }
  },
}
