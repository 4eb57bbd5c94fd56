/*
 * Lists the budget and bid changes that wait for a merchant and carries out the decision on one of
 * them. An approved change is judged again on a fresh review of the account, because budgets,
 * spend and stock may have moved since it was held. Only then is it sent to the ad platform, and
 * the log is updated last.
 */
import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { usdPerUnit } from './account-changes.ts'
import type { AdAccount, AdProvider, AdStore } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'
import { judgeBid, judgeBudget } from './guardrails.ts'
import { openAdAccount } from './open-account.ts'
import { reviewOf } from './review.ts'

interface HeldChange {
  id: string
  kind: 'budget' | 'bid'
  /**
   * The ID of a budget, or for a bid the ID of its ad group followed by " bid".
   */
  target: string
  summary: string
  /** The budget or bid that is asked for, in the account's currency. */
  amount: number
  /**
   * The amount that the change started from, which shows later whether someone else has changed
   * it.
   */
  previous_amount: number
}

/** What still waits for the merchant: of each budget and bid the latest, for a week. */
export const listHeldChanges = ({ backend, storeId }: AdStore, provider: AdProvider) =>
  backend.database.query<HeldChange>(
    `select id, kind, target, summary, amount::float8, previous_amount::float8 from (
       select distinct on (target) * from ads_write_log
       where store_id = $1 and provider = $2 and kind in ('budget', 'bid') order by target, created_at desc) latest
     where status = 'held' and previous_amount is not null and created_at > app.now() - interval '7 days'
     order by created_at desc, id`,
    [storeId, provider],
  )

/** Approval lifts the thresholds that held the change. The cap and the hard limits still stand. */
async function makeChange(account: AdAccount, change: HeldChange) {
  const { kind, target, amount } = change
  const { write_disabled_reason: reason } = await readAdSettings(account, account.provider)
  if (reason) throw new HttpError('conflict', `Ad writes are paused for this store: ${reason}.`, 409)
  const review = await reviewOf(account)
  const usd = await usdPerUnit(account)
  const refuse = (reason: string) => {
    throw new HttpError('conflict', reason, 409)
  }
  const tooMuch = 'This would now go beyond your monthly cap or a hard limit.'
  // If a change from 20 to 30 was held, 20 means that it still applies and 30 that it was already
  // made. At 25 someone has set another amount, which approval must not overwrite.
  function requireUnchanged(now: number) {
    if (now !== change.previous_amount && now !== amount)
      refuse(`The ${kind} is ${now} by now, so this change no longer applies.`)
  }
  if (kind === 'bid') {
    const group = (await account.groups()).find(({ id }) => `${id} bid` === target)
    if (!group) return refuse('The ad group no longer exists.')
    requireUnchanged(group.bid)
    // Judged from the present bid, so repeating a change that was already made is no raise and
    // can't fail on the cap.
    if (judgeBid(review, group, { from: group.bid, to: amount, usd }) === 'refuse') refuse(tooMuch)
    return account.setBid(group.id, amount)
  }
  // Campaigns can share a budget; the first running one that has it is judged.
  for (const campaign of review.campaigns.filter(({ isRunning }) => isRunning)) {
    const budget = campaign.budgets.find(({ id }) => id === target)
    if (!budget) continue
    requireUnchanged(budget.daily)
    if (judgeBudget(review, campaign, { from: budget.daily, to: amount, usd }) === 'refuse') refuse(tooMuch)
    return account.setBudget(target, amount)
  }
  return refuse('The campaign is no longer running.')
}

/** Approving twice sets the same amount twice, and turning down in between doesn't hide that it was set. */
export async function decideHeldChange(store: AdStore, provider: AdProvider, call: EdgeCall) {
  const { id, approve } = parseBody(call, z.object({ id: z.guid(), approve: z.boolean() }))
  // Looking the ID up in the list means that a change that has expired, been replaced by a later
  // one or belongs to another store is not found.
  const change = (await listHeldChanges(store, provider)).find((one) => one.id === id)
  if (!change) throw new HttpError('not_found', 'This change no longer waits for approval.', 404)
  // A refusal throws before the log is touched, so the change goes on waiting.
  if (approve) await makeChange(await openAdAccount(store, provider), change)
  await store.backend.database.query(
    `update ads_write_log set status = $2, created_at = app.now() where id = $1 and (status = 'held' or $2 = 'made')`,
    [id, approve ? 'made' : 'declined'],
  )
}
