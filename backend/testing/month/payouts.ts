/*
 * Adds the platform's side to a store's year: commission changes, adjustments, payouts and
 * disputes. Each step acts on the backend and then enters the same amounts in the month's tally or
 * purchases, which must stay in step with it. Work for the operator goes through `asOperator`,
 * which signs in, sets the context and clears it again.
 */
import { clearSuperAdminContext, setSuperAdminContext } from '@/foundation/backend/backend-client'
import { adjudicateDispute } from '@/operator/disputes/disputes-service'
import { createPayoutAdjustment, markPayoutPaid, runPayoutCycle } from '@/operator/payouts/payouts-service'
import { actAs } from '../app-client.ts'
import { addOperator } from '../operators.ts'
import {
  amountBetween,
  type Business,
  type Month,
  openPurchases,
  pickAny,
  query,
  withRetries,
} from './month.ts'

export async function openPayouts(month: Month): Promise<Business> {
  const { backend, random, storeId, tally } = month
  // A store outside the marketplace gets no steps and no payout at the end of the year.
  if (!month.isMarketplace) return { steps: {} }

  /** Orders that are placed keep theirs, also where they are paid or refunded later. */
  async function changeCommission() {
    // Tenths of a percent: 125 gives a rate of 0.125 here and 12.5 in the table.
    const tenths = random.between(20, 250)
    month.commissionRate = tenths / 1000
    await query(
      month,
      `with former as (update marketplace_commissions set is_active = false where merchant_store_id = $1)
       insert into marketplace_commissions (merchant_store_id, name, commission_type, commission_value)
       values ($1, 'Base', 'percentage', $2)`,
      tenths / 10,
    )
    return true
  }
  // Runs once up front, so that a rate is in force before the first order.
  await changeCommission()

  const asOperator = (act: () => Promise<unknown>) => async () => {
    // Signs in each time: an operator's session doesn't last the month.
    actAs(backend, (await addOperator(backend, ['money_movement'])).token)
    await setSuperAdminContext()
    // Clears the context also when the act fails, so that later steps don't run with it.
    await act().finally(clearSuperAdminContext)
    return true
  }

  const adjust = asOperator(async () => {
    // Built outside the retried write, so that a repeat carries the same id and amount.
    const adjustment = {
      id: crypto.randomUUID(),
      merchant_store_id: storeId,
      net_payout: amountBetween(month, -20, -1),
      reason: 'Late dispatch',
      currency: 'KES',
    }
    await withRetries(month, () => createPayoutAdjustment(adjustment))
    tally.payoutAdjustments += adjustment.net_payout
  })

  const payOut = asOperator(async () => {
    await withRetries(month, runPayoutCycle)
    // Read after the cycle, and takes in whatever is pending, not just what this cycle made.
    const due = await query<{ id: string; amount: number }>(
      month,
      `select id, net_payout::float8 as amount from marketplace_payouts where merchant_store_id = $1 and status = 'pending'`,
    )
    for (const { id, amount } of due) {
      await withRetries(month, () => markPayoutPaid(id, `TR-${id}`))
      tally.bank += amount
    }
  })

  /** The operator gives the buyer a part of what is left of an order. */
  const decideDispute = async () => {
    const order = pickAny(
      month,
      openPurchases(month).filter(({ isHeld, total, returned }) => isHeld && total - returned > 1),
    )
    if (!order) return false
    // With 1000 paid and 200 returned, at most 400. The filter above leaves more than 1, so the
    // upper bound stays above the lower.
    const amount = amountBetween(month, 0.01, (order.total - order.returned) / 2)
    const [{ id = '' } = {}] = await query<{ id: string }>(
      month,
      `insert into marketplace_disputes (order_id, reason) select id, 'damaged' from online_orders
       where store_id = $1 and id = $2 returning id`,
      order.id,
    )
    // The repeat may be refused because the dispute is closed by then.
    await asOperator(() => withRetries(month, () => adjudicateDispute(id, 'refund', amount), /closed/))()
    order.returned += amount
    order.isPartlyRefunded = true
    tally.refundsToSend += amount
    return true
  }

  return {
    steps: {
      'the commission changes': [4, changeCommission],
      'a payout is adjusted': [1, adjust],
      'a payout': [3, payOut],
      'a dispute ends in a refund': [8, decideDispute],
    },
    closeYear: payOut,
  }
}
