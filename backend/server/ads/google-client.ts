/*
 * Sends every Google Ads request of these files and translates between Google's rows and the
 * common AdAccount shape. A request starts from a GoogleCustomer, which googleCustomerOf builds
 * from the saved settings; searchGoogle turns field lists into queries, and googleAccount adds the
 * changes. All of them pass through callGoogleAds, which picks the developer token, adds the
 * merchant's bearer token and sorts out refusals that concern the token and not the merchant.
 * Amounts are millionths of a currency unit in Google's rows and whole units in an AdAccount.
 */
import { agencyCredentials } from '../agencies/credentials.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { MissingSetting } from '../missing-setting.ts'
import { NotConnected } from '../oauth/connection.ts'
import { withAccessToken } from '../oauth/tokens.ts'
import { tellAgencyDaily, tellOperatorsDaily } from '../operator/tell-operators.ts'
import { callProvider } from '../providers/call-provider.ts'
import { isRefusedAccount, withoutReason } from '../providers/provider-error.ts'
import { type AdAccount, type AdStore, pageKeysIn } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'
import type { GoogleResources, GoogleRow, Selectable } from './google-types.ts'

const VERSION = 'v25'
/**
 * Google's 12500000 is 12.5 in the account's currency.
 */
const MICROS = 1_000_000

/** Google's codes for a developer token or a project that it doesn't accept, which no merchant can mend. */
const REFUSED_PLATFORM =
  /"(DEVELOPER_TOKEN_\w+|\w+_DEVELOPER_TOKEN|PROJECT_DISABLED|(CLOUD_PROJECT|ORGANIZATION_NOT)_\w+|MISSING_TOS)"/

/** An agency's own token, which its merchants use, is the agency's to mend. */
async function tellOfRefusedToken(backend: Backend, reason: string, storeOfAgency?: string) {
  const trouble = 'refused Google Ads token'
  // Without a store the token is the platform's own, and the operators get the letter.
  const [refused, token] = storeOfAgency
    ? ['your agency', 'your developer token']
    : ['the platform', 'GOOGLE_ADS_DEVELOPER_TOKEN']
  const letter = {
    subject: `Google Ads refuses ${refused}`,
    text: [
      'Stores can’t connect their Google Ads accounts, and the rules and monthly caps of those that have are not applied.',
      `Google’s reason: ${reason}. Look in the API Center of the manager account that ${token} comes from.`,
    ],
  }
  if (storeOfAgency) await tellAgencyDaily(backend, storeOfAgency, trouble, letter)
  else await tellOperatorsDaily(backend, 'platform_config', trouble, letter)
}

/**
 * The customer is optional because the accounts that a sign-in can reach are listed before one is
 * chosen. The manager is needed only where the account is reached through a manager account.
 */
export interface GoogleCustomer extends AdStore {
  customerId?: string | null
  managerId?: string | null
}

export async function callGoogleAds<Answer>(customer: GoogleCustomer, path: string, json?: object) {
  const { backend, storeId, managerId } = customer
  const ofAgency = await agencyCredentials(backend, storeId, 'google_ads')
  // A store whose agency has credentials uses the agency's token and doesn't fall back on the
  // platform's.
  const token = ofAgency ? ofAgency.values.developer_token : backend.settings.googleAdsDeveloperToken
  if (!token) {
    const keys = ['GOOGLE_ADS_DEVELOPER_TOKEN']
    throw new MissingSetting('provider_not_configured', 'Google Ads is not set up.', keys)
  }
  // Spreading an absent manager adds nothing, so the header is left out and not sent empty.
  const headers = { 'developer-token': token, ...(managerId && { 'login-customer-id': managerId }) }
  return withAccessToken({ backend, storeId, provider: 'google_ads' }, (bearer) =>
    callProvider<Answer>(backend, 'google_ads', `/${VERSION}/${path}`, { bearer, headers, json }),
  ).catch(async (error: unknown) => {
    // The code may sit at any depth of Google's answer, so the whole answer is searched as text.
    // The quotes in the pattern make it match a complete value: "DEVELOPER_TOKEN_NOT_APPROVED"
    // gives that code as the reason. For other errors the reason stays undefined.
    const [, reason] = (isRefusedAccount(error) && REFUSED_PLATFORM.exec(JSON.stringify(error.answer))) || []
    if (reason) await tellOfRefusedToken(backend, reason, ofAgency ? storeId : undefined)
    if (reason)
      return withoutReason('Google Ads is not available here at the moment. Please try again later.')(error)
    // Errors that the merchant can act on, such as a refused change, go on as they are.
    throw error
  })
}

/**
 * Throws for a store that isn't connected or hasn't chosen an account, so callers can rely on a
 * customer ID. The two cases have different errors because the merchant has a different step to
 * take.
 */
export async function googleCustomerOf(store: AdStore): Promise<GoogleCustomer> {
  const settings = await readAdSettings(store, 'google')
  if (!settings.ads_connected) throw new NotConnected('google_ads')
  if (!settings.customer_id)
    throw new HttpError('no_account', 'Choose your Ads account on the Connection tab first.', 409)
  return { ...store, customerId: settings.customer_id, managerId: settings.manager_customer_id }
}

/**
 * The type of the fields turns a misspelt path into a compile error. The source is put into the
 * query as it stands, conditions included, so a part of it that varies has to come from a fixed
 * list, as the date range of getPerformance does.
 */
async function searchGoogle<Field extends string>(
  customer: GoogleCustomer,
  fields: (Field & Selectable<Field>)[],
  source: string,
): Promise<GoogleRow[]> {
  const query = `SELECT ${fields.join(', ')} FROM ${source}`
  const path = `customers/${customer.customerId}/googleAds:searchStream`
  const batches = await callGoogleAds<{ results?: GoogleRow[] }[]>(customer, path, { query })
  // The stream arrives as an array of batches, and a batch without rows has no results key.
  return batches.flatMap(({ results }) => results ?? [])
}

/**
 * Also serves as a test of access: set_customer calls it just to see whether it throws.
 */
export async function describeCustomer(customer: GoogleCustomer) {
  const [row] = await searchGoogle(customer, ['customer.currency_code', 'customer.status'], 'customer')
  if (!row?.customer?.currencyCode)
    throw new HttpError('provider_refused', 'Google Ads did not describe this account.', 502)
  return { currency: row.customer.currencyCode, status: row.customer.status }
}

/**
 * The date is a filter and not a selected field, so each campaign has one row with its total for
 * the range. Campaigns without impressions in the range have no row at all.
 */
export const googlePerformance = (customer: GoogleCustomer, range: string) =>
  searchGoogle(
    customer,
    [
      'campaign.name',
      'metrics.impressions',
      'metrics.cost_micros',
      'metrics.clicks',
      'metrics.conversions',
      'metrics.conversions_value',
    ],
    `campaign WHERE segments.date DURING ${range} AND metrics.impressions > 0`,
  )

export const googleCampaigns = (customer: GoogleCustomer) =>
  searchGoogle(
    customer,
    ['campaign.name', 'campaign.status', 'campaign.primary_status', 'campaign_budget.amount_micros'],
    `campaign WHERE campaign.status != 'REMOVED'`,
  )

/**
 * The campaign's resource name is selected explicitly because the query is about ads; Google adds
 * by itself only the resource name of what stands after FROM.
 */
export const googleAds = (customer: GoogleCustomer) =>
  searchGoogle(
    customer,
    [
      'campaign.resource_name',
      'ad_group_ad.ad_group',
      'ad_group_ad.status',
      'ad_group_ad.policy_summary.approval_status',
      'ad_group_ad.ad.final_urls',
      'ad_group_ad.ad.responsive_search_ad.headlines',
      'metrics.impressions',
      'metrics.conversions',
    ],
    `ad_group_ad WHERE ad_group_ad.status != 'REMOVED'`,
  )

export function googleAccount(customer: GoogleCustomer): AdAccount {
  const mutate = (resource: keyof GoogleResources, operation: object) =>
    callGoogleAds(customer, `customers/${customer.customerId}/${resource}:mutate`, {
      operations: [operation],
    })
  // The mask names the fields that Google may change, and it is derived from the changes
  // themselves so that the two can't differ. A new budget sends the mask "amountMicros", and the
  // budget's other fields stay as they are.
  const update = <Resource extends keyof GoogleResources>(
    resource: Resource,
    resourceName: string,
    changes: GoogleResources[Resource],
  ) => mutate(resource, { updateMask: Object.keys(changes).join(), update: { resourceName, ...changes } })
  // Rounded because Google takes whole micros: 10 / 3 becomes "3333333". It is text because that
  // is how JSON carries 64-bit integers.
  const micros = (amount: number) => String(Math.round(amount * MICROS))
  return {
    backend: customer.backend,
    storeId: customer.storeId,
    provider: 'google',
    currency: async () => (await describeCustomer(customer)).currency,
    async campaigns() {
      const campaigns = await googleCampaigns(customer)
      const performance = await googlePerformance(customer, 'LAST_30_DAYS')
      const month = await googlePerformance(customer, 'THIS_MONTH')
      // A campaign that was removed has still spent its part of the month's money.
      const all = new Map([...month, ...campaigns].map((row) => [row.campaign?.resourceName ?? '', row]))
      // Where both lists have a campaign, the later row, with its status and budget, replaces the
      // month's. A removed campaign keeps its month's row, which has neither, so it counts as not
      // running and without budgets.
      return [...all].map(([id, { campaign, campaignBudget: budget }]) => {
        // A campaign without a row in the range gets zero for its figures.
        const metricsIn = (rows: GoogleRow[]) =>
          rows.find((row) => row.campaign?.resourceName === id)?.metrics
        return {
          id,
          name: campaign?.name ?? id,
          isRunning: campaign?.status === 'ENABLED' && campaign.primaryStatus !== 'ENDED',
          budgets: budget?.resourceName
            ? [{ id: budget.resourceName, daily: Number(budget.amountMicros ?? 0) / MICROS }]
            : [],
          spend: Number(metricsIn(performance)?.costMicros ?? 0) / MICROS,
          value: metricsIn(performance)?.conversionsValue ?? 0,
          spentThisMonth: Number(metricsIn(month)?.costMicros ?? 0) / MICROS,
        }
      })
    },
    ads: async () =>
      (await googleAds(customer)).map(({ campaign, adGroupAd }) => ({
        id: adGroupAd?.resourceName ?? '',
        campaignId: campaign?.resourceName ?? '',
        groupId: adGroupAd?.adGroup ?? '',
        isRunning: adGroupAd?.status === 'ENABLED',
        isDisapproved: adGroupAd?.policySummary?.approvalStatus === 'DISAPPROVED',
        pageKeys: pageKeysIn(adGroupAd?.ad?.finalUrls),
      })),
    async groups() {
      const rows = await searchGoogle(
        customer,
        [
          'campaign.bidding_strategy_type',
          'ad_group.campaign',
          'ad_group.name',
          'ad_group.status',
          'ad_group.cpc_bid_micros',
        ],
        `ad_group WHERE ad_group.status != 'REMOVED'`,
      )
      // A bid is read only under manual CPC. With other strategies it is reported as 0, whatever
      // the group has stored.
      return rows.map(({ campaign, adGroup }) => ({
        id: adGroup?.resourceName ?? '',
        campaignId: adGroup?.campaign ?? '',
        name: adGroup?.name ?? '',
        isRunning: adGroup?.status === 'ENABLED',
        bid: campaign?.biddingStrategyType === 'MANUAL_CPC' ? Number(adGroup?.cpcBidMicros ?? 0) / MICROS : 0,
      }))
    },
    setAdRunning: (id, isRunning) => update('adGroupAds', id, { status: isRunning ? 'ENABLED' : 'PAUSED' }),
    pauseGroup: (id) => update('adGroups', id, { status: 'PAUSED' }),
    pauseCampaign: (id) => update('campaigns', id, { status: 'PAUSED' }),
    setBudget: (id, daily) => update('campaignBudgets', id, { amountMicros: micros(daily) }),
    setBid: (id, bid) => update('adGroups', id, { cpcBidMicros: micros(bid) }),
    searchTerms: {
      // Terms that are already keywords or excluded don't have the status NONE, so they aren't
      // proposed. A term needs 25 clicks in 30 days without a conversion, and at most 20 come back
      // at a time.
      async wasteful() {
        const rows = await searchGoogle(
          customer,
          ['campaign.resource_name', 'search_term_view.search_term', 'metrics.clicks', 'metrics.conversions'],
          `search_term_view WHERE segments.date DURING LAST_30_DAYS AND search_term_view.status = 'NONE'
             AND metrics.clicks >= 25 AND metrics.conversions = 0 LIMIT 20`,
        )
        return rows.map((row) => ({
          campaignId: row.campaign?.resourceName ?? '',
          text: row.searchTermView?.searchTerm ?? '',
        }))
      },
      // An exact negative keyword stops this term in this one campaign; longer searches that
      // contain it can still show the ads.
      block: ({ campaignId, text }) =>
        mutate('campaignCriteria', {
          create: {
            campaign: campaignId,
            negative: true,
            keyword: { text, matchType: 'EXACT' },
          } satisfies GoogleResources['campaignCriteria'],
        }),
    },
  }
}
