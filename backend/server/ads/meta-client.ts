/*
 * Talks to Meta's Marketing API for one store and presents its ad account in the provider-neutral
 * AdAccount shape. Requests pass through callMeta, which adds the store's token and sorts
 * failures; listMeta builds on it to follow pages, and the campaign, performance and account
 * functions build on listMeta. Work on a chosen account starts with metaCustomerOf, which refuses
 * stores that are not connected or have picked none. The object from metaAccount converts budgets
 * and bids between currency units and the integers that Meta uses.
 */
import type * as Sdk from 'facebook-nodejs-business-sdk'
import { META_RATE_LIMITS } from '../channels/meta.ts'
import { HttpError } from '../edge-function.ts'
import { readCredential } from '../integrations/connector-settings.ts'
import { expire, NotConnected } from '../oauth/connection.ts'
import { callProvider, type ProviderRequest } from '../providers/call-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { type AdAccount, type AdStore, pageKeysIn } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'

const META_VERSION = 'v24.0'
export const META_TOKEN = 'meta_ads_token'
/**
 * Compared with the error code inside Meta's answer, not with an HTTP status.
 */
const TOKEN_EXPIRED = 190
/** Budgets are in cents, except in these currencies. */
const WHOLE_UNITS = ['CLP', 'COP', 'CRC', 'HUF', 'IDR', 'ISK', 'JPY', 'KRW', 'PYG', 'TWD', 'VND']

/** The objects of the Marketing API, by the edge that lists them. */
interface Edges {
  adaccounts: typeof Sdk.AdAccount
  businesses: typeof Sdk.Business
  adspixels: typeof Sdk.AdsPixel
  campaigns: typeof Sdk.Campaign
  adsets: typeof Sdk.AdSet
  ads: typeof Sdk.Ad
  insights: typeof Sdk.AdsInsights
}
/**
 * Limits field names to those the SDK declares for the edge, so a misspelt field fails to compile.
 */
type FieldOf<Edge extends keyof Edges> = keyof Edges[Edge]['Fields'] & string
type ValueOf<Constants> = Constants[keyof Constants]
type Status = ValueOf<typeof Sdk.AdSet.Status>
type Actions = { action_type: string; value: string }[]

/** The SDK names the fields but not their types. Those not listed here are text or numbers. */
interface Structured {
  id: string
  campaign_id: string
  status: Status
  effective_status: ValueOf<typeof Sdk.Ad.EffectiveStatus>
  bid_amount?: number
  actions?: Actions
  action_values?: Actions
}
/**
 * One listed object, typed by the fields asked for. Fields outside Structured become optional
 * strings, so a figure such as spend needs Number() before any arithmetic.
 */
type Item<Field extends string> = Pick<Structured, Field & keyof Structured> &
  Partial<Record<Exclude<Field, keyof Structured>, string>>

/**
 * The template string in listMeta joins this array with commas, so creative is requested as
 * creative{link_url,object_story_spec,asset_feed_spec}.
 */
const CREATIVE_LINKS: (keyof typeof Sdk.AdCreative.Fields)[] = [
  'link_url',
  'object_story_spec',
  'asset_feed_spec',
]

export interface MetaCustomer extends AdStore {
  accountId: string
}

export async function callMeta<Answer>(
  { backend, storeId }: AdStore,
  path: string,
  request?: ProviderRequest,
) {
  const bearer = await readCredential(backend, storeId, META_TOKEN)
  if (!bearer) throw new NotConnected('meta_ads')
  try {
    // The await keeps a rejected call inside this try; a bare promise would skip the catch. bearer
    // comes after the spread so that a request cannot replace the store's token.
    return await callProvider<Answer>(backend, 'meta', `/${META_VERSION}/${path}`, { ...request, bearer })
  } catch (error) {
    if (!(error instanceof ProviderError)) throw error
    // Object() turns an absent answer into an empty object, so the code is then undefined and the
    // error is rethrown as it came.
    const code = Object(error.answer).error?.code
    if (code === TOKEN_EXPIRED) throw await expire({ backend, storeId, provider: 'meta_ads' })
    // Rate limits get a code of their own, so callers can tell a wait from a refusal, as
    // noneIfUnavailable does.
    throw META_RATE_LIMITS.includes(code) ? new ProviderError('provider_busy', error.message) : error
  }
}

/**
 * Collects all pages into one array. Field is inferred from fieldNames, so an item exposes just
 * what was requested. If a later page fails, the whole call rejects and no partial list is
 * returned.
 */
export async function listMeta<Edge extends keyof Edges, Field extends FieldOf<Edge>>(
  store: AdStore,
  owner: string,
  edge: Edge,
  fieldNames: Field[],
  filter: object = {},
) {
  type Page = { data?: Item<Field>[]; paging?: { next?: string; cursors?: { after?: string } } }
  const path = `${owner}/${edge}`
  const fields = fieldNames
    .map((field) => (field === 'creative' ? `creative{${CREATIVE_LINKS}}` : field))
    .join()
  const items: Item<Field>[] = []
  let after: string | undefined
  do {
    // A filter may override the limit, but the cursor comes last, so a filter cannot hold the loop
    // on one page.
    const query = { fields, limit: '200', ...filter, ...(after && { after }) }
    const page: Page = await callMeta<Page>(store, path, { query })
    items.push(...(page.data ?? []))
    // The last page can carry an after cursor too, so paging.next decides whether to go on. With
    // full pages, 450 items come as 200, 200 and 50, and the third page, having no next, ends the
    // loop.
    after = page.paging?.next && page.paging.cursors?.after
  } while (after)
  return items
}

export async function metaCustomerOf(store: AdStore): Promise<MetaCustomer> {
  const { connected, ad_account_id } = await readAdSettings(store, 'meta')
  if (!connected) throw new NotConnected('meta_ads')
  // A store is connected without an account right after the token exchange, which saves the
  // account as null.
  if (!ad_account_id)
    throw new HttpError('no_account', 'Pick your ad account on the Connection tab first.', 409)
  return { ...store, accountId: ad_account_id }
}

/**
 * Reads a count from actions or an amount from action_values. A row without the list, or without
 * this entry, gives 0; an entry with value '12' gives 12.
 */
const purchasesIn = (actions: Actions = []) =>
  Number(actions.find(({ action_type }) => action_type === 'omni_purchase')?.value ?? 0)

export async function metaPerformance(customer: MetaCustomer, date_preset: string) {
  const rows = await listMeta(
    customer,
    customer.accountId,
    'insights',
    ['campaign_id', 'campaign_name', 'spend', 'clicks', 'actions', 'action_values'],
    { level: 'campaign' satisfies ValueOf<typeof Sdk.AdsInsights.Level>, date_preset },
  )
  return rows.map(({ actions, action_values, ...row }) => ({
    ...row,
    purchases: purchasesIn(actions),
    purchase_value: purchasesIn(action_values),
  }))
}

export const metaCampaigns = (customer: MetaCustomer) =>
  listMeta(customer, customer.accountId, 'campaigns', ['id', 'name', 'status', 'daily_budget'])

/**
 * Creating the object sends nothing; requests start when a method is called. The closures share
 * one currency lookup, so amounts are converted by the same factor throughout.
 */
export function metaAccount(customer: MetaCustomer): AdAccount {
  const { accountId } = customer
  let account: Promise<{ currency: string }> | undefined
  async function currency() {
    // The promise itself is kept, so calls that overlap share one request.
    account ??= callMeta(customer, accountId, { query: { fields: 'currency' } })
    return (await account).currency
  }
  const minorUnits = async () => (WHOLE_UNITS.includes(await currency()) ? 1 : 100)
  // Rounding removes floating-point residue: 19.99 × 100 is slightly below 1999 and is sent as
  // "1999". In JPY the factor is 1, so 500 stays "500".
  const inMinorUnits = async (amount: number) => String(Math.round(amount * (await minorUnits())))
  const update = (
    id: string,
    form: { status?: Status } & { [Field in Exclude<FieldOf<'adsets'>, 'status'>]?: string },
  ) => callMeta(customer, id, { form })
  const listAdSets = () =>
    listMeta(customer, accountId, 'adsets', [
      'id',
      'campaign_id',
      'name',
      'status',
      'daily_budget',
      'bid_amount',
    ])
  return {
    backend: customer.backend,
    storeId: customer.storeId,
    provider: 'meta',
    currency,
    async campaigns() {
      const units = await minorUnits()
      const campaigns = await metaCampaigns(customer)
      const adSets = await listAdSets()
      const performance = await metaPerformance(customer, 'last_30d')
      const month = await metaPerformance(customer, 'this_month')
      // A campaign deleted this month is absent from the listing but still has a row in the
      // month's figures. Adding it back keeps its spend in spentThisMonth, and the status makes
      // isRunning false.
      const removedCampaigns = month
        .filter((row) => !campaigns.some(({ id }) => id === row.campaign_id))
        .map((row) => ({ id: row.campaign_id, name: row.campaign_name, status: 'DELETED' }))
      return [...campaigns, ...removedCampaigns].map((campaign) => {
        const isOwn = (row: { campaign_id: string }) => row.campaign_id === campaign.id
        // A daily budget can sit on the campaign or on its ad sets, so both are gathered, each
        // with the id that setBudget needs. In USD, a campaign without a budget and active ad sets
        // with "2000" and "0" leave one entry of 20 a day.
        const holders: Item<'id' | 'daily_budget'>[] = [
          campaign,
          ...adSets.filter((adSet) => isOwn(adSet) && adSet.status === 'ACTIVE'),
        ]
        return {
          id: campaign.id,
          name: campaign.name ?? campaign.id,
          isRunning: campaign.status === 'ACTIVE',
          budgets: holders
            .map(({ id, daily_budget }) => ({ id, daily: Number(daily_budget ?? 0) / units }))
            .filter(({ daily }) => daily > 0),
          spend: Number(performance.find(isOwn)?.spend ?? 0),
          value: performance.find(isOwn)?.purchase_value ?? 0,
          spentThisMonth: Number(month.find(isOwn)?.spend ?? 0),
        }
      })
    },
    async ads() {
      const ads = await listMeta(customer, accountId, 'ads', [
        'id',
        'campaign_id',
        'adset_id',
        'status',
        'effective_status',
        'creative',
      ])
      // isRunning follows the ad's own switch and isDisapproved its effective status, so both can
      // be true; runRules counts the ads where they are.
      return ads.map((ad) => ({
        id: ad.id,
        campaignId: ad.campaign_id,
        groupId: ad.adset_id ?? '',
        isRunning: ad.status === 'ACTIVE',
        isDisapproved: ad.effective_status === 'DISAPPROVED',
        pageKeys: pageKeysIn(ad.creative),
      }))
    },
    async groups() {
      const units = await minorUnits()
      return (await listAdSets()).map((adSet) => ({
        id: adSet.id,
        campaignId: adSet.campaign_id,
        name: adSet.name ?? adSet.id,
        isRunning: adSet.status === 'ACTIVE',
        bid: (adSet.bid_amount ?? 0) / units,
      }))
    },
    pauseGroup: (id) => update(id, { status: 'PAUSED' }),
    setBid: async (id, bid) => update(id, { bid_amount: await inMinorUnits(bid) }),
    setAdRunning: (id, isRunning) => update(id, { status: isRunning ? 'ACTIVE' : 'PAUSED' }),
    pauseCampaign: (id) => update(id, { status: 'PAUSED' }),
    setBudget: async (id, daily) => update(id, { daily_budget: await inMinorUnits(daily) }),
  }
}
