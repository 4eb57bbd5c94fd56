/*
 * Turns a store's rules into changes to its ad account. runRules loads one review and judges the
 * built-in rules against it, passing each wanted change to the object from accountChanges. Pauses
 * come first, then the check on disapproved ads, which blocks or unblocks writing. Resumed ads,
 * blocked terms, raised budgets and custom automations follow only while the store is active and
 * few enough ads are disapproved.
 */
import * as z from 'zod'
import { findExtensions, runExtension } from '../extensions/run-extension.ts'
import { accountChanges } from './account-changes.ts'
import type { AdAccount } from './ad-account.ts'
import { readAdSettings, saveAdSettings } from './ad-settings.ts'
import { isAtCap, isShortOfMargin, isShortOfStock, productsOf, type Review } from './guardrails.ts'
import { reviewOf } from './review.ts'
import { listRules, type TemplateKey } from './rules.ts'

/**
 * This and the margin floor below stand in when a rule is on and the store has set no limit; a
 * stored 0 counts as a limit.
 */
const DEFAULT_MIN_STOCK = 5
const DEFAULT_MARGIN_FLOOR_PCT = 15
const TARGET_ROAS = 4
const RAISE = 1.1
/**
 * Two running disapproved ads are tolerated; the third blocks writing.
 */
const MOST_DISAPPROVED_ADS = 2

type Changes = ReturnType<typeof accountChanges>

/**
 * What an automation may return. percent is a change, not a factor: -90 to 100 becomes 0.1 to 2,
 * so one wish can neither zero an amount nor more than double it. A single malformed entry
 * invalidates the whole list.
 */
const wishesSchema = z.object({
  changes: z
    .array(
      z.discriminatedUnion('type', [
        z.object({ type: z.enum(['pause_ad', 'pause_group', 'pause_campaign']), id: z.string() }),
        z.object({
          type: z.enum(['change_budget', 'change_bid']),
          id: z.string(),
          percent: z.number().min(-90).max(100),
        }),
        z.object({ type: z.literal('block_term'), id: z.string(), text: z.string().min(1).max(80) }),
      ]),
    )
    .max(100),
})

/** Custom automations only ask for changes; they never hold the account's token. */
async function runAutomations(account: AdAccount, review: Review, changes: Changes) {
  const { backend, storeId, provider } = account
  const { campaigns, ads, products } = review
  const condition = `e.enabled and e.environment = 'production' and e.trigger_event = 'ads.review'`
  const extensions = await findExtensions(backend, storeId, condition)
  // Leaves before promotions, groups and currency are fetched, since only automations read them.
  if (!extensions.length) return
  const promotions = await backend.database.query(
    'select name, value, status from app.ads_promotions($1, 30)',
    [storeId],
  )
  const groups = await account.groups()
  const data = { provider, currency: await account.currency(), campaigns, groups, ads, products, promotions }
  for (const extension of extensions) {
    const { output } = await runExtension(backend, extension, { type: 'ads.review', data })
    // Output that does not fit the schema has no data, so it counts as no wishes and the next
    // extension still runs.
    for (const wish of wishesSchema.safeParse(output).data?.changes ?? []) {
      // A wish carries only an id, so the object is looked up in the loaded data. An unknown id,
      // or one of the wrong kind, such as a campaign's id in pause_ad, matches nothing and is
      // skipped.
      const ad = ads.find(({ id }) => id === wish.id)
      const campaign = campaigns.find(({ id }) => id === wish.id)
      const group = groups.find(({ id }) => id === wish.id)
      if (wish.type === 'pause_group' && group) await changes.pauseGroup(group, extension.name)
      if (wish.type === 'change_bid' && group) await changes.scaleBid(group, 1 + wish.percent / 100)
      if (wish.type === 'pause_ad' && ad) await changes.pauseAd(ad, extension.name)
      if (wish.type === 'pause_campaign' && campaign) await changes.pauseCampaign(campaign, extension.name)
      if (wish.type === 'change_budget' && campaign)
        await changes.scaleBudgets(campaign, 1 + wish.percent / 100)
      if (wish.type === 'block_term') await changes.block({ campaignId: wish.id, text: wish.text })
    }
  }
}

/** Applies a store's rules to its account: first what stops spending, then, while it is open, what may add to it. */
export async function runRules(account: AdAccount): Promise<void> {
  const { provider } = account
  const rules = await listRules(account, provider)
  const review = await reviewOf(account)
  const changes = accountChanges(account, review)
  const { campaigns, ads, config } = review
  const isAutonomous = config?.enabled ?? false
  const hasRule = (key: TemplateKey) => rules.some((rule) => rule.enabled && rule.template_key === key)
  const { minStockUnits, marginFloorPct } = config?.constraints ?? {}
  // The store's own limit wins, then 5 if the low-stock rule is on, then 0. Resuming ads further
  // down uses the same number, so both directions agree on what is short.
  const minStock = minStockUnits ?? (hasRule('pause_low_stock') ? DEFAULT_MIN_STOCK : 0)

  if (isAutonomous || hasRule('pause_low_stock')) {
    for (const ad of ads)
      if (isShortOfStock(review, ad, minStock))
        await changes.pauseAd(ad, 'low stock or not sold online', 'stock_pause')
  }
  // Autonomous mode judges margins only where a floor is set; the rule also works without one and
  // then uses 15.
  if (hasRule('pause_low_margin') || (isAutonomous && marginFloorPct !== undefined)) {
    for (const campaign of campaigns) {
      if (isShortOfMargin(review, campaign, marginFloorPct ?? DEFAULT_MARGIN_FLOOR_PCT))
        await changes.pauseCampaign(campaign, 'low margin')
    }
  }
  if (isAutonomous && config?.max_monthly_spend_usd && isAtCap(review, await changes.usd())) {
    for (const campaign of campaigns) await changes.pauseCampaign(campaign, 'monthly cap')
  }

  // A disapproved ad that is already paused does not count.
  const disapprovedCount = ads.filter((ad) => ad.isRunning && ad.isDisapproved).length
  // The block lifts itself: a run that finds two or fewer clears the reason. Settings are read
  // first so that a run with nothing to clear writes nothing.
  if (disapprovedCount > MOST_DISAPPROVED_ADS)
    await saveAdSettings(account, provider, {
      write_disabled_reason: `${disapprovedCount} ads were disapproved`,
    })
  else if ((await readAdSettings(account, provider)).write_disabled_reason)
    await saveAdSettings(account, provider, { write_disabled_reason: null })

  const [store] = await account.backend.database.query<{ is_active: boolean }>(
    'select is_active from stores where id = $1',
    [account.storeId],
  )
  if (store?.is_active && disapprovedCount <= MOST_DISAPPROVED_ADS) {
    if (isAutonomous || hasRule('shopping_coverage')) {
      for (const ad of ads) {
        // Without a floor, -Infinity lets every product pass. With a floor of 20, a product at 18
        // or with an unknown margin, taken as 0, keeps the ad paused. An ad without products
        // passes here and depends on the stock check.
        const clearsFloor = productsOf(review, ad).every(
          ({ margin_pct }) => (margin_pct ?? 0) >= (marginFloorPct ?? -Infinity),
        )
        if (!ad.isRunning && clearsFloor && !isShortOfStock(review, ad, minStock)) await changes.resumeAd(ad)
      }
    }
    if (isAutonomous || hasRule('block_wasteful_terms')) {
      // searchTerms is optional; the object from metaAccount has none, so the loop is empty for
      // Meta.
      for (const term of (await account.searchTerms?.wasteful()) ?? []) await changes.block(term)
    }
    if (isAutonomous || hasRule('raise_budget_on_roas')) {
      for (const campaign of campaigns) {
        // The first test prevents a division by zero. Value 500 on spend 100 is a return of 5 and
        // raises the budget by a tenth; 400 is exactly 4 and does not.
        if (campaign.spend > 0 && campaign.value / campaign.spend > TARGET_ROAS)
          await changes.scaleBudgets(campaign, RAISE)
      }
    }
    await runAutomations(account, review, changes)
  }
  // Thrown only now, so that a refused change does not keep the remaining rules from being
  // applied.
  if (changes.refusals[0]) throw changes.refusals[0]
}
