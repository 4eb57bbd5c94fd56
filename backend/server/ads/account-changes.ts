/*
 * Turns a wanted change to an ad account into a write at the provider and a row in
 * `ads_write_log`. The change methods check the running state, earlier log rows or the verdict of
 * the guardrails, then give `record` the write to carry out, or no write when the merchant has to
 * approve the amount first. The log is also the memory between runs: `lastChange` reads it to
 * limit how often a target moves and to tell a stock pause from others. Once a pause, resume, bid
 * or budget change is made, the object passed in is updated too, so code that goes on using the
 * review sees the new state.
 */
import { randomUUID } from 'node:crypto'
import { marketRates } from '../currencies/market-rates.ts'
import { throughOutage } from '../database/through-outage.ts'
import { HttpError } from '../edge-function.ts'
import { ProviderError } from '../providers/provider-error.ts'
import type { Ad, AdAccount, AdGroup, Campaign, SearchTerm } from './ad-account.ts'
import { judgeBid, judgeBudget, type Review } from './guardrails.ts'

/**
 * The notification that a made change sends, by its kind; several kinds share one. A held change
 * sends `ads_change_held` instead, whatever its kind.
 */
const NOTICES = {
  budget: 'ads_budget_changed',
  bid: 'ads_budget_changed',
  pause: 'ads_campaign_paused',
  stock_pause: 'ads_routine_action',
  resume: 'ads_routine_action',
  block: 'ads_routine_action',
}
type Kind = keyof typeof NOTICES

/**
 * Gives what one unit of the account's currency is worth in USD, so amounts are multiplied by it:
 * at 0.01, a budget of 1000 is 10 USD.
 */
export async function usdPerUnit(account: AdAccount): Promise<number> {
  const currency = await account.currency()
  if (currency === 'USD') return 1
  const rate = Number((await marketRates(account.backend, currency)).USD)
  // A missing rate becomes NaN and fails this test as zero does, so no limit is judged with a
  // useless factor.
  if (rate > 0) return rate
  throw new HttpError('unavailable', `There is no exchange rate from ${currency} to USD.`, 502)
}

/** Makes changes and logs them, or those that wait for the merchant. `refusals` are the provider's. */
function changeLog({ backend, storeId, provider }: AdAccount) {
  const refusals: ProviderError[] = []

  // Only the newest row of a target counts. A declined change stays recent for 7 days and the
  // others for 24 hours, so a merchant's no holds a proposal back for longer.
  async function lastChange(target: string) {
    const [last] = await backend.database.query<{ kind: Kind; is_recent: boolean }>(
      `select kind, created_at > app.now() - case status when 'declined' then interval '7 days' else interval '24 hours' end
         as is_recent
       from ads_write_log
       where store_id = $1 and provider = $2 and target = $3 order by created_at desc limit 1`,
      [storeId, provider, target],
    )
    return last
  }

  /** Without `write` the change is held until the merchant approves the amount. */
  async function record(
    kind: Kind,
    target: string,
    summary: string,
    write?: () => Promise<unknown>,
    amounts?: { from: number; to: number },
  ) {
    let isUnanswered = false
    try {
      await write?.()
    } catch (error) {
      // One refused change must not keep the others, the cap's among them, from being made.
      if (!(error instanceof ProviderError)) throw error
      refusals.push(error)
      // It may have been made: raised again within the hour, an amount would climb with each lost answer.
      isUnanswered = amounts !== undefined && error.isTemporary && error.code !== 'provider_busy'
      // A plain refusal leaves no row behind, so the daily limit doesn't stop the same change from
      // being tried at the next run.
      if (!isUnanswered) return false
    }
    // The id is made outside the callback, so if the insert is repeated after it went through, the
    // conflict returns no row, and neither the log entry nor the notice doubles.
    const id = randomUUID()
    await throughOutage(() =>
      backend.database.query(
        `with logged as (
         insert into ads_write_log (store_id, provider, kind, target, summary, status, previous_amount, amount, created_at, id)
         values ($1, $2, $3, $4, $5, $6, $8, $9, app.now(), $10) on conflict (id) do nothing returning id)
       select app.notify_of_integration($1, $7, $2 || '-ads', id) from logged`,
        [
          storeId,
          provider,
          kind,
          target,
          isUnanswered ? `${summary} (no answer came, so look whether it was changed)` : summary,
          write ? 'made' : 'held',
          write ? NOTICES[kind] : 'ads_change_held',
          amounts?.from ?? null,
          amounts?.to ?? null,
          id,
        ],
      ),
    )
    // True only if the provider accepted the write. Held and unanswered changes are logged but
    // give false, so the callers keep the old value in their objects.
    return Boolean(write) && !isUnanswered
  }

  return { refusals, lastChange, record }
}

/** Every change to an account, by a rule or by a custom automation: checked, logged and announced. */
export function accountChanges(account: AdAccount, review: Review) {
  const { refusals, lastChange, record } = changeLog(account)
  let rate: Promise<number> | undefined
  // Keeps the promise rather than the number, so changes that ask at the same time share one
  // lookup, and none is made until an amount is needed.
  const usd = () => (rate ??= usdPerUnit(account))
  const nameOf = (campaignId: string) => review.campaigns.find(({ id }) => id === campaignId)?.name

  // With cents, 10 at a factor of 1.1 becomes 11; at 0.01 USD a unit, 1005 becomes 1105.5 and
  // rounds to 1106. A small amount can round back to itself, which the callers take as no change.
  async function scaledChange(from: number, factor: number) {
    const worth = await usd()
    // Currencies with a small unit are budgeted in whole units.
    const steps = worth < 0.05 ? 1 : 100
    return { from, to: Math.round(from * factor * steps) / steps, usd: worth }
  }

  return {
    usd,
    refusals,
    async pauseAd(ad: Ad, reason: string, kind: Kind = 'pause') {
      const summary = `an ad of ${nameOf(ad.campaignId)} was paused (${reason})`
      // An ad that is already paused is left alone, so its newest log row still tells why it was
      // paused, which `resumeAd` depends on.
      if (ad.isRunning)
        ad.isRunning = !(await record(kind, ad.id, summary, () => account.setAdRunning(ad.id, false)))
    },
    /** Only what was paused for lack of stock: the merchant's own pauses stay. */
    async resumeAd(ad: Ad) {
      if ((await lastChange(ad.id))?.kind !== 'stock_pause') return
      const summary = `an ad of ${nameOf(ad.campaignId)} runs again (back on sale)`
      ad.isRunning = await record('resume', ad.id, summary, () => account.setAdRunning(ad.id, true))
    },
    async pauseCampaign(campaign: Campaign, reason: string) {
      const { id, name, isRunning } = campaign
      if (isRunning)
        campaign.isRunning = !(await record('pause', id, `${name} (${reason})`, () =>
          account.pauseCampaign(id),
        ))
    },
    async pauseGroup(group: AdGroup, reason: string) {
      const summary = `${group.name} of ${nameOf(group.campaignId)} (${reason})`
      if (group.isRunning)
        group.isRunning = !(await record('pause', group.id, summary, () => account.pauseGroup(group.id)))
    },
    /** A bid moves once a day at most. */
    async scaleBid(group: AdGroup, factor: number) {
      // The suffix gives the bid a history of its own: a logged pause of the group doesn't use up
      // the bid's move for the day.
      const target = `${group.id} bid`
      const move = await scaledChange(group.bid, factor)
      const { from, to } = move
      const verdict = judgeBid(review, group, move)
      // A bid of 0 scales to 0 and stops here, as does a step too small to survive the rounding.
      if (!group.isRunning || to <= 0 || to === from || verdict === 'refuse') return
      if ((await lastChange(target))?.is_recent) return
      const summary = `the bid of ${group.name}, from ${from} to ${to} ${await account.currency()}`
      const write = verdict === 'make' ? () => account.setBid(group.id, to) : undefined
      if (await record('bid', target, summary, write, move)) group.bid = to
    },
    async block(term: SearchTerm) {
      const target = `${term.campaignId} ${term.text}`
      const terms = account.searchTerms
      // Any earlier row ends it, however old, so a term is blocked once per campaign.
      if (!terms || !nameOf(term.campaignId) || (await lastChange(target))) return
      await record('block', target, `“${term.text}” was blocked`, () => terms.block(term))
    },
    /** A budget moves once a day at most, and only down until the merchant has set a cap. */
    async scaleBudgets(campaign: Campaign, factor: number) {
      if (factor > 1 && !review.config?.max_monthly_spend_usd) return
      for (const { id, daily: from } of campaign.isRunning ? campaign.budgets : []) {
        const move = await scaledChange(from, factor)
        const { to } = move
        // Goes on to the next budget instead of returning, since each budget has its own daily
        // limit.
        if (to <= 0 || to === from || (await lastChange(id))?.is_recent) continue
        const verdict = judgeBudget(review, campaign, move)
        if (verdict === 'refuse') continue
        const summary = `${campaign.name}, from ${from} to ${to} ${await account.currency()} a day`
        const write = verdict === 'make' ? () => account.setBudget(id, to) : undefined
        if (!(await record('budget', id, summary, write, move))) continue
        // Campaigns can share a budget, so each copy with this id gets the new amount; otherwise
        // the review would hold two amounts for one budget.
        for (const budget of review.campaigns.flatMap(({ budgets }) => budgets))
          if (budget.id === id) budget.daily = to
      }
    },
  }
}
