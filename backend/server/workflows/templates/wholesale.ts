/*
 * Four checks on a store's wholesale trade: draft quotes, unpaid invoices, used credit and price
 * lists. Each plan runs one query over the store's production rows and words the result as a
 * summary, with the figures in `basis`. An empty result ends as 'evaluated' without a `tellAt`; a
 * finding returns 'proposed' or 'acted' with the page to open. The plans themselves write nothing
 * to the database.
 */
import { formatCount } from '../../../../src/foundation/text/plural.ts'
import { count, days, defineTemplate, moneyOf } from '../template.ts'

/**
 * Spliced into a `from` clause, so queries rely on the aliases `a` and `c`, and a further join can
 * follow it. As an inner join it drops accounts whose customer row is gone.
 */
const BUYERS = 'b2b_buyer_accounts a join customers c on c.id = a.customer_id'
const NAMED = 10

/**
 * Twelve entries give the first ten and "; and 2 more"; exactly ten give no suffix.
 */
const listText = (entries: string[]) =>
  entries.slice(0, NAMED).join('; ') + (entries.length > NAMED ? `; and ${entries.length - NAMED} more` : '')

export const staleQuote = defineTemplate({
  condition: { days_in_draft: days(3) },
  action: {},
  async plan({ backend, storeId }, { days_in_draft }) {
    // Sorted by creation, because the summary takes the first row as the oldest. `worth` and `day`
    // arrive as finished text, in the quote's own currency and the store's time zone.
    const quotes = await backend.database.query<{
      name: string
      total: number
      worth: string
      day: string
    }>(
      `select c.name, q.total::float8, app.money_text_in($1, q.currency, q.total) as worth,
         to_char(q.created_at at time zone app.store_time_zone($1), 'FMDD FMMonth YYYY') as day
       from ${BUYERS} join b2b_quotes q on q.buyer_account_id = a.id
       where q.store_id = $1 and q.environment = 'production' and q.status = 'draft'
         and q.created_at < app.now() - make_interval(days => $2)
       order by q.created_at`,
      [storeId, days_in_draft],
    )
    const [oldest] = quotes
    // `stale_quotes` counts all the rows though the summary names one; with no rows `oldest_total`
    // is null.
    const basis = { days_in_draft, stale_quotes: quotes.length, oldest_total: oldest?.total ?? null }
    if (!oldest) return { outcome: 'evaluated', summary: 'No quote has been left in draft.', basis }
    const summary = `The quote of ${oldest.worth} for ${oldest.name} has been a draft since ${oldest.day} and waits for you to send it.`
    return { outcome: 'proposed', summary, basis, tellAt: '/b2b/quotes' }
  },
})

export const overdueInvoices = defineTemplate({
  condition: { days_overdue: days(1) },
  action: {},
  async plan(context, { days_overdue }) {
    const { backend, storeId } = context
    // The window sum runs over the grouped rows, so every row carries the total of all buyers.
    // Grouping by customer merges several accounts of one customer into one line. Dates are
    // compared in the store's time zone: with `days_overdue` 1, an invoice due on the 9th counts
    // from the 10th.
    const buyers = await backend.database.query<{ name: string; owed: number; total: number }>(
      `select c.name, sum(i.amount - i.amount_paid)::float8 as owed,
         (sum(sum(i.amount - i.amount_paid)) over ())::float8 as total
       from ${BUYERS} join b2b_invoices i on i.buyer_account_id = a.id
       where i.store_id = $1 and i.environment = 'production' and i.status not in ('paid', 'void')
         and i.due_date + $2::int <= (app.now() at time zone app.store_time_zone($1))::date
       group by c.id order by owed desc, c.id`,
      [storeId, days_overdue],
    )
    const basis = { days_overdue, buyers: buyers.length, amount_owed: buyers[0]?.total ?? 0 }
    if (buyers.length === 0) return { outcome: 'evaluated', summary: 'No invoice is overdue.', basis }
    const money = await moneyOf(context)
    const summary = `Past their payment terms: ${listText(buyers.map(({ name, owed }) => `${name} owes ${money(owed)}`))}.`
    return { outcome: 'acted', summary, basis, tellAt: '/b2b/invoices' }
  },
})

export const creditNearLimit = defineTemplate({
  condition: { used_percent: count(80) },
  action: {},
  async plan(context, { used_percent }) {
    const { backend, storeId } = context
    // Multiplying instead of dividing keeps the threshold exact: 90 used of 100 at 80 percent
    // compares 9000 with 8000, and exactly 80 percent also counts. The filter on a positive limit
    // also keeps zero out of the division in the sort.
    const buyers = await backend.database.query<{ name: string; used: number; most: number }>(
      `select c.name, a.credit_used::float8 as used, a.credit_limit::float8 as most from ${BUYERS}
       where a.store_id = $1 and a.environment = 'production' and a.credit_limit > 0
         and 100 * a.credit_used >= $2::int * a.credit_limit
       order by a.credit_used / a.credit_limit desc, c.id`,
      [storeId, used_percent],
    )
    const basis = { used_percent, buyers: buyers.length }
    if (buyers.length === 0)
      return { outcome: 'evaluated', summary: 'No buyer is near their credit limit.', basis }
    const money = await moneyOf(context)
    const summary = `Credit to review: ${listText(buyers.map(({ name, used, most }) => `${name} has used ${money(used)} of ${money(most)}`))}.`
    return { outcome: 'proposed', summary, basis, tellAt: '/b2b/buyers' }
  },
})

export const stalePriceLists = defineTemplate({
  condition: { days_unreviewed: days(90) },
  action: {},
  async plan({ backend, storeId }, { days_unreviewed }) {
    // `greatest` skips nulls, so a list without prices is judged by its own dates. A list counts
    // if it is assigned to a buyer, or if it is the default and the store has a buyer account at
    // all.
    const lists = await backend.database.query<{ name: string }>(
      `select l.name from b2b_price_lists l
       where l.store_id = $1 and l.environment = 'production' and l.is_active
         and greatest(l.created_at, l.updated_at, (select max(updated_at) from b2b_price_list_items where price_list_id = l.id))
           < app.now() - make_interval(days => $2)
         and (exists (select from b2b_buyer_price_assignments where price_list_id = l.id)
           or l.is_default and exists (select from b2b_buyer_accounts where store_id = $1))
       order by l.name`,
      [storeId, days_unreviewed],
    )
    const basis = { days_unreviewed, price_lists: lists.length }
    if (lists.length === 0) return { outcome: 'evaluated', summary: 'No price list has gone stale.', basis }
    const summary = `Buyers are on price lists not reviewed for ${formatCount(days_unreviewed, 'day')}: ${listText(lists.map(({ name }) => name))}.`
    return { outcome: 'acted', summary, basis, tellAt: '/b2b/price-lists' }
  },
})
