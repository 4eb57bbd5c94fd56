import { HttpError } from '../edge-function.ts'
import { readCredential } from '../integrations/connector-settings.ts'
import { expire, NotConnected } from '../oauth/connection.ts'
import { askProvider, type ProviderRequest } from '../providers/ask-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { type AdAccount, type AdStore, pageKeysIn } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'

const META_VERSION = 'v24.0'
export const META_TOKEN = 'meta_ads_token'
const TOKEN_EXPIRED = 190
/** Budgets are in cents, except in these currencies. */
const WHOLE_UNITS = ['CLP', 'COP', 'CRC', 'HUF', 'IDR', 'ISK', 'JPY', 'KRW', 'PYG', 'TWD', 'VND']

export interface MetaCustomer extends AdStore {
  accountId: string
}

export async function askMeta<Answer>(
  { backend, storeId }: AdStore,
  path: string,
  request?: ProviderRequest,
) {
  const bearer = await readCredential(backend, storeId, META_TOKEN)
  if (!bearer) throw new NotConnected('meta_ads')
  try {
    return await askProvider<Answer>(backend, 'meta', `/${META_VERSION}/${path}`, { ...request, bearer })
  } catch (error) {
    if (error instanceof ProviderError && Object(error.answer).error?.code === TOKEN_EXPIRED)
      throw await expire({ backend, storeId, provider: 'meta_ads' })
    throw error
  }
}

export async function listMeta<Item>(store: AdStore, path: string, fields: string, filter: object = {}) {
  type Page = { data?: Item[]; paging?: { next?: string; cursors?: { after?: string } } }
  const items: Item[] = []
  let after: string | undefined
  do {
    const query = { fields, limit: '200', ...filter, ...(after && { after }) }
    const page: Page = await askMeta<Page>(store, path, { query })
    items.push(...(page.data ?? []))
    after = page.paging?.next && page.paging.cursors?.after
  } while (after)
  return items
}

export async function metaCustomerOf(store: AdStore): Promise<MetaCustomer> {
  const { connected, ad_account_id } = await readAdSettings(store, 'meta')
  if (!connected) throw new NotConnected('meta_ads')
  if (!ad_account_id)
    throw new HttpError('no_account', 'Pick your ad account on the Connection tab first.', 409)
  return { ...store, accountId: ad_account_id }
}

type Actions = { action_type: string; value: string }[]
const purchasesIn = (actions: Actions = []) =>
  Number(actions.find(({ action_type }) => action_type === 'omni_purchase')?.value ?? 0)

export async function metaPerformance(customer: MetaCustomer, date_preset: string) {
  const rows = await listMeta<{
    campaign_id: string
    campaign_name: string
    spend?: string
    clicks?: string
    actions?: Actions
    action_values?: Actions
  }>(
    customer,
    `${customer.accountId}/insights`,
    'campaign_id,campaign_name,spend,clicks,actions,action_values',
    {
      level: 'campaign',
      date_preset,
    },
  )
  return rows.map(({ actions, action_values, ...row }) => ({
    ...row,
    purchases: purchasesIn(actions),
    purchase_value: purchasesIn(action_values),
  }))
}

interface Budgeted {
  id: string
  status: string
  daily_budget?: string
}

export const metaCampaigns = (customer: MetaCustomer) =>
  listMeta<Budgeted & { name: string }>(
    customer,
    `${customer.accountId}/campaigns`,
    'id,name,status,daily_budget',
  )

export function metaAccount(customer: MetaCustomer): AdAccount {
  const { accountId } = customer
  let described: Promise<{ currency: string }> | undefined
  async function currency() {
    described ??= askMeta(customer, accountId, { query: { fields: 'currency' } })
    return (await described).currency
  }
  const minorUnits = async () => (WHOLE_UNITS.includes(await currency()) ? 1 : 100)
  const update = (id: string, form: Record<string, string>) => askMeta(customer, id, { form })
  return {
    backend: customer.backend,
    storeId: customer.storeId,
    provider: 'meta',
    currency,
    async campaigns() {
      const units = await minorUnits()
      const listed = await metaCampaigns(customer)
      const adSets = await listMeta<Budgeted & { campaign_id: string }>(
        customer,
        `${accountId}/adsets`,
        'id,campaign_id,status,daily_budget',
      )
      const recent = await metaPerformance(customer, 'last_30d')
      const month = await metaPerformance(customer, 'this_month')
      const removed = month
        .filter((row) => !listed.some(({ id }) => id === row.campaign_id))
        .map((row) => ({ id: row.campaign_id, name: row.campaign_name, status: 'DELETED' }))
      return [...listed, ...removed].map((campaign) => {
        const isOwn = (row: { campaign_id: string }) => row.campaign_id === campaign.id
        const holders: Budgeted[] = [
          campaign,
          ...adSets.filter((set) => isOwn(set) && set.status === 'ACTIVE'),
        ]
        return {
          id: campaign.id,
          name: campaign.name,
          isRunning: campaign.status === 'ACTIVE',
          budgets: holders
            .map(({ id, daily_budget }) => ({ id, daily: Number(daily_budget ?? 0) / units }))
            .filter(({ daily }) => daily > 0),
          spend: Number(recent.find(isOwn)?.spend ?? 0),
          value: recent.find(isOwn)?.purchase_value ?? 0,
          spentThisMonth: Number(month.find(isOwn)?.spend ?? 0),
        }
      })
    },
    async ads() {
      const ads = await listMeta<
        Budgeted & { campaign_id: string; effective_status: string; creative?: object }
      >(
        customer,
        `${accountId}/ads`,
        'id,campaign_id,status,effective_status,creative{link_url,object_story_spec,asset_feed_spec}',
      )
      return ads.map((ad) => ({
        id: ad.id,
        campaignId: ad.campaign_id,
        isRunning: ad.status === 'ACTIVE',
        isDisapproved: ad.effective_status === 'DISAPPROVED',
        pageKeys: pageKeysIn(ad.creative),
      }))
    },
    setAdRunning: (id, isRunning) => update(id, { status: isRunning ? 'ACTIVE' : 'PAUSED' }),
    pauseCampaign: (id) => update(id, { status: 'PAUSED' }),
    setBudget: async (id, daily) =>
      update(id, { daily_budget: String(Math.round(daily * (await minorUnits()))) }),
  }
}
