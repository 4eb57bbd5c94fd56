/*
 * Finds slow stock, falling sales and good customers, and drafts promotions, pricing rules or gift
 * cards for the merchant to approve. A plan measures, leaves early if there is no case, and
 * otherwise returns a proposal whose `apply` goes through `propose`. That records the draft in
 * `app.workflow_drafts` under the workflow, and later runs read this table to avoid suggesting the
 * same thing again.
 */
import * as z from 'zod'
import { formatCount } from '../../../../src/foundation/text/plural.ts'
import type { Queries } from '../../database/database.ts'
import { count, days, defineTemplate, moneyOf, type Plan, percent, type RunContext } from '../template.ts'

type DraftTable = 'promotions' | 'pricing_rules' | 'gift_cards'

/** Today on the store's clocks, and the day that comes so many days later. */
async function periodOf({ backend, storeId }: RunContext, duration: number) {
  // Both days come from the store's own day in one query, so they can't disagree around midnight
  // or follow the server's time zone.
  const [period] = await backend.database.query<{ start_date: string; end_date: string }>(
    'select today::text as start_date, (today + $2::integer)::text as end_date from app.store_day($1) today',
    [storeId, duration],
  )
  return period
}

/**
 * The id that `app.propose` returns is stored as `target_id`. The checks for earlier suggestions
 * join on it, so a draft created without this row would not hold back the next one.
 */
const propose = (
  inside: Queries,
  context: RunContext,
  table: DraftTable,
  fields: object,
  rationale: string,
) =>
  inside.query(
    `insert into app.workflow_drafts (target_id, workflow_id, created_at)
     values (app.propose($1, $2, $3::text::jsonb, $4), $5, app.now())`,
    [context.storeId, table, JSON.stringify(fields), rationale, context.workflowId],
  )

/** One offer at a time: none while the last one waits, or before it would have ended. */
async function proposeOffer(
  context: RunContext,
  offer: { table: DraftTable; fields: object; duration: number; summary: string; basis: Plan['basis'] },
): Promise<Plan> {
  const { table, duration, summary, basis } = offer
  // A pending suggestion blocks at whatever age, one already decided only while it is younger than
  // the duration: with 14 days, one rejected 5 days ago blocks for 9 more. In a trial the workflow
  // id is null and matches nothing.
  const [last] = await context.backend.database.query<{ status: string }>(
    `select p.status from app.workflow_drafts d join ai_action_proposals p using (target_id)
     where d.workflow_id = $1 and (p.status = 'pending' or d.created_at > app.now() - make_interval(days => $2))
     order by d.created_at desc limit 1`,
    [context.workflowId, duration],
  )
  if (last) {
    const state = last.status === 'pending' ? 'is still waiting for approval' : `was ${last.status} recently`
    return { outcome: 'skipped', summary: `The last suggestion ${state}.`, basis }
  }
  // The period is spread last, so its dates win over fields of the same name.
  const fields = { ...offer.fields, ...(await periodOf(context, duration)) }
  return {
    outcome: 'proposed',
    summary,
    basis,
    apply: (inside) => propose(inside, context, table, fields, summary),
  }
}

/** Products in stock that have not sold for so long, the most money tied up first. The margin is null without a cost. */
function idleStock({ backend, storeId }: RunContext, idleDays: number) {
  // The margin is that of the product's thinnest variant in stock, at the lower of its shelf and
  // online price times `app.kept_share`. For a cost of 6, a price of 10, an online price of 8 and
  // a share of 1 it is 100 - 600 / 8 = 25. One variant in stock without a cost or price makes it
  // null for the whole product, because the minimum of the others could promise too much. Products
  // younger than the window, or shipped within it, are not idle.
  return backend.database.query<{ id: string; name: string; stock: number; margin: number | null }>(
    `select p.id, p.name, sum(t.stock)::int as stock,
       case when bool_and(coalesce(v.cost_price, 0) > 0 and v.price > 0)
         then min(100 - 100 * v.cost_price / nullif((select app.kept_share($1))
           * least(v.price, app.online_price(v.price, p.online_price, p.online_sale_price)), 0))::float8
       end as margin
     from products p
     join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null
     join inventory_tracking t on t.variant_id = v.id and t.stock > 0
     where p.store_id = $1 and p.deleted_at is null and p.is_active
       and p.created_at < app.now() - make_interval(days => $2)
       and p.id not in (select product_id from app.units_sold($1, $2))
       and p.id not in (select app.products_shipped($1, app.now() - make_interval(days => $2)))
     group by p.id order by sum(t.stock * v.price) desc, p.id`,
    [storeId, idleDays],
  )
}

const stockOf = (products: { stock: number }[]) => products.reduce((sum, { stock }) => sum + stock, 0)

export const dormantStockPromotion = defineTemplate({
  condition: { days_without_sale: days(45), min_products: count(3) },
  action: { discount_percent: percent(10), duration_days: days(14) },
  async plan(context, { days_without_sale, min_products }, { discount_percent, duration_days }) {
    const idle = await idleStock(context, days_without_sale)
    const basis = {
      days_without_sale,
      products: idle.length,
      units_in_stock: stockOf(idle),
      discount_percent,
    }
    const finding = `${formatCount(idle.length, 'product')} in stock did not sell for ${formatCount(days_without_sale, 'day')}.`
    // Below the minimum the finding itself becomes the summary, so the record still shows how many
    // products were idle.
    if (idle.length < min_products) return { outcome: 'evaluated', summary: finding, basis }
    return proposeOffer(context, {
      table: 'promotions',
      fields: {
        name: `${discount_percent}% off to move slow stock`,
        type: 'discount',
        value: `${discount_percent}%`,
      },
      duration: duration_days,
      summary: `${finding} A promotion of ${discount_percent}% off the whole basket could move them.`,
      basis,
    })
  },
})

/** A pricing rule, because a promotion can't be limited to the products that can bear it. */
export const markDownAgingStock = (name: string, usualDays: number, usualPercent: number) =>
  defineTemplate({
    condition: {
      days_without_sale: days(usualDays),
      min_margin_percent: z
        .number()
        .min(0)
        .max(90)
        .default(10)
        .describe('The margin left after the discount'),
    },
    action: { discount_percent: percent(usualPercent), duration_days: days(30), max_products: count(25) },
    async plan(context, { days_without_sale, min_margin_percent }, action) {
      const { discount_percent } = action
      const idle = await idleStock(context, days_without_sale)
      // The highest cost, in percent of the present price, that leaves the wanted margin after the
      // discount. For 20% off and a margin of 10% it is 80 * 0.9 = 72, so a product needs a margin
      // of 28 now: it then sells at 80 with 8 left, a tenth.
      const highestCost = (100 - discount_percent) * (1 - min_margin_percent / 100)
      // An unknown margin is left out, as nothing shows that the product can bear the discount.
      // The cut comes after the filter and keeps the stock with the most money tied up, which
      // `idleStock` puts first.
      const chosenProducts = idle
        .filter(({ margin }) => margin !== null && 100 - margin <= highestCost)
        .slice(0, action.max_products)
      const basis = {
        days_without_sale,
        not_selling: idle.length,
        products: chosenProducts.length,
        units_in_stock: stockOf(chosenProducts),
        discount_percent,
      }
      if (chosenProducts.length === 0) {
        return {
          outcome: 'evaluated',
          summary: `No aging stock has the margin for ${discount_percent}% off.`,
          basis,
        }
      }
      // The rule holds the ids chosen now; products that go idle later need a new suggestion.
      return proposeOffer(context, {
        table: 'pricing_rules',
        fields: {
          name: `${name}: ${discount_percent}% off`,
          rule_type: 'percentage',
          discount_value: discount_percent,
          applies_to: 'product',
          target_ids: chosenProducts.map(({ id }) => id),
        },
        duration: action.duration_days,
        summary: `${formatCount(chosenProducts.length, 'product')} did not sell for ${formatCount(days_without_sale, 'day')} and can bear ${discount_percent}% off.`,
        basis,
      })
    },
  })

export const slowPeriodOffer = defineTemplate({
  condition: { window_days: days(14), drop_percent: percent(20) },
  action: { discount_percent: percent(10), duration_days: days(14) },
  async plan(context, { window_days, drop_percent }, { discount_percent, duration_days }) {
    // Compares two adjoining windows of equal length. With 14 days, `revenue` covers the last 14
    // and `revenue_before` the 14 before them.
    const [{ revenue, revenue_before } = { revenue: 0, revenue_before: 0 }] =
      await context.backend.database.query<{
        revenue: number
        revenue_before: number
      }>(
        `select round(coalesce(sum(revenue) filter (where created_at >= middle), 0), 2)::float8 as revenue,
         round(coalesce(sum(revenue) filter (where created_at < middle), 0), 2)::float8 as revenue_before
       from (select app.now() - make_interval(days => $2) as middle) m,
         app.sold_lines($1, middle - make_interval(days => $2), null, 'all')`,
        [context.storeId, window_days],
      )
    // Leaves before the division below, which has no meaning for a base of zero or less.
    if (revenue_before <= 0) {
      const summary = 'Nothing sold in the period before, so there is nothing to compare with.'
      return { outcome: 'skipped', summary, basis: { window_days, revenue, revenue_before } }
    }
    // 750 after 1000 gives -25, a fall that meets a `drop_percent` of 20; 850 gives -15 and does
    // not. Rounding comes before the comparison, so a fall of 19.6% counts as 20.
    const change_percent = Math.round((revenue / revenue_before - 1) * 100)
    const basis = { window_days, revenue, revenue_before, change_percent }
    if (-change_percent < drop_percent)
      return { outcome: 'evaluated', summary: 'Trade is holding up.', basis }
    return proposeOffer(context, {
      table: 'promotions',
      fields: {
        name: `${discount_percent}% off for a quiet stretch`,
        type: 'discount',
        value: `${discount_percent}%`,
      },
      duration: duration_days,
      summary: `Sales fell by ${-change_percent}% against the ${formatCount(window_days, 'day')} before. A promotion of ${discount_percent}% off could bring shoppers back.`,
      basis,
    })
  },
})

/**
 * Holds 10 as well, so that amounts near the top of a power can round up to the next: 80 becomes
 * 100, not 50.
 */
const ROUND_AMOUNTS = [1, 2, 2.5, 5, 10]

/** 1, 2, 2.5 or 5 with zeros: the nearest such amount. */
function roundAmount(amount: number): number {
  // Needs an amount above zero for the logarithm. For 345 the unit is 100, and 250 is nearer than
  // 500. On a tie the smaller amount stays, as the comparison is strict.
  const unit = 10 ** Math.floor(Math.log10(amount))
  const nearest = ROUND_AMOUNTS.reduce((nearestSoFar, one) =>
    Math.abs(one * unit - amount) < Math.abs(nearestSoFar * unit - amount) ? one : nearestSoFar,
  )
  // Two digits are enough for 2.5 times a power of ten, and drop what floating-point
  // multiplication may add.
  return Number((nearest * unit).toPrecision(2))
}

/** What ten usual purchases come to, so that it fits the store's currency and prices. Null before anything sold. */
async function usualSpend({ backend, storeId }: RunContext, windowDays: number): Promise<number | null> {
  // Takes the median, so a few very large sales hardly move it. A median of 42 gives 420, rounded
  // to 500; without sales it is null.
  const [sales] = await backend.database.query<{ usual: number | null }>(
    `select percentile_cont(0.5) within group (order by total::float8) as usual
     from app.counted_sales($1, app.now() - make_interval(days => $2), null, 'all') where total > 0`,
    [storeId, windowDays],
  )
  return sales?.usual ? roundAmount(10 * sales.usual) : null
}

/**
 * Sets the card's value where the merchant chose none: a threshold of 500 gives 25.
 */
const CARD_SHARE = 0.05

export const loyaltyGiftCards = defineTemplate({
  condition: {
    window_days: days(90),
    min_spend: z.number().positive().optional().describe('By default what ten usual purchases come to'),
  },
  action: {
    value: z.number().positive().max(1e7).optional().describe('By default 5% of min_spend'),
    max_per_run: count(5, 25),
    valid_days: days(180),
  },
  async plan(context, { window_days, ...condition }, { max_per_run, valid_days, ...action }) {
    // Sales are queried only if no threshold is set. The card's value below follows from whichever
    // threshold applies, so raising `min_spend` raises the default card too.
    const min_spend = condition.min_spend ?? (await usualSpend(context, window_days))
    if (min_spend === null) return { outcome: 'evaluated', summary: 'Nothing was sold yet.' }
    const value = action.value ?? roundAmount(min_spend * CARD_SHARE)
    // One undecided card holds back the whole next batch. Unlike in `proposeOffer`, age plays no
    // part here, because the query below handles recent cards customer by customer.
    const [waitingOffer] = await context.backend.database.query(
      `select from app.workflow_drafts d join ai_action_proposals p using (target_id)
       where d.workflow_id = $1 and p.status = 'pending' limit 1`,
      [context.workflowId],
    )
    if (waitingOffer)
      return { outcome: 'skipped', summary: 'The last gift cards are still waiting for approval.' }
    // Passes over customers for whom a workflow of this store drafted a card within the window, or
    // whose drafted card is still open, however old. The spending must exceed the threshold, not
    // just reach it. The highest spenders come first, and those beyond `max_per_run` can follow in
    // a later run.
    const customers = await context.backend.database.query<{ id: string; name: string; spent: number }>(
      `with period as (select app.now() - make_interval(days => $2) as since)
       select c.id, c.name, round(sum(s.total), 2)::float8 as spent
       from period, app.counted_sales($1, since, null, 'all') s
       join customers c on c.id = s.customer_id and c.store_id = $1 and c.deleted_at is null and c.status = 'active'
       where not exists (
         select from app.workflow_drafts d join gift_cards g on g.id = d.target_id
         where g.store_id = $1 and g.customer_id = c.id
           and (d.created_at > since or g.status = 'draft' and g.deleted_at is null))
       group by c.id having sum(s.total) > $3::float8 order by spent desc, c.id limit $4`,
      [context.storeId, window_days, min_spend, max_per_run],
    )
    const basis = { window_days, min_spend, customers: customers.length, card_value: value }
    if (customers.length === 0) {
      return { outcome: 'evaluated', summary: 'No further customer has passed the threshold.', basis }
    }
    // Fetched after the early returns, as only a proposal needs the currency and the expiry day.
    const money = await moneyOf(context)
    const valid = await periodOf(context, valid_days)
    return {
      outcome: 'proposed',
      summary: `${formatCount(customers.length, 'customer')} spent more than ${money(min_spend)} in ${formatCount(window_days, 'day')} and could get a gift card of ${money(value)}.`,
      basis,
      // Makes a separate proposal for each customer, with that customer's spending as the reason,
      // so they can be decided one by one. They share the runner's transaction: if one fails, none
      // is kept.
      async apply(inside) {
        for (const { id, name, spent } of customers) {
          const card = {
            value,
            type: 'loyalty',
            customer_id: id,
            expiry_date: valid?.end_date,
          }
          const reason = `${name} spent ${money(spent)} in the last ${formatCount(window_days, 'day')}.`
          await propose(inside, context, 'gift_cards', card, reason)
        }
      },
    }
  },
})

/**
 * Answers without a query and has neither `apply` nor `tellAt`, so a run leaves just its record.
 */
export const failingSearchRule = defineTemplate({
  condition: {},
  action: {},
  plan: async () => ({
    outcome: 'skipped',
    summary: "Shoppers' searches are not recorded for this store, so there is none to judge.",
  }),
})
