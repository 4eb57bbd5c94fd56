/*
 * Books two balanced entries per sale, one for revenue and one for cost. A temporary table holds
 * the new ids and amounts, from which entries and lines are both written; it is dropped on commit,
 * so all statements must share one transaction. A sale of 100 to a known customer gets a discount
 * of 5: 100 and 5 are debited, 105 credited, and the cost entry moves 60. Without a customer the
 * discount is 0 and its line is left out. Ledger days and account balances are derived last, from
 * the finished lines.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

/**
 * The entries are selected from the sales, so without those there would be nothing to book.
 */
export const after = ['sales']

/** The revenue and cost entry of every sale: 200,000 entries with 500,000 lines. */
export default insertInBulk([
  `create temporary table booked on commit drop as
   select gen_random_uuid() as id, s.id as sale_id, kind, s.created_at, s.total, round(s.total * 0.6, 2) as cost,
     app.cash_or_bank(s.payment_method) as paid_into, (s.customer_id is not null)::integer * round(s.total * 0.05, 2) as discount
   from sales s, unnest(array['SALE', 'SALE_COGS']) kind where s.store_id = $1 order by s.created_at`,
  `insert into journal_entries (id, store_id, reference_type, reference_id, entry_date, entry_number, description, total_debit, total_credit, created_at)
   select id, $1, kind, sale_id, (created_at at time zone 'UTC')::date, kind || '-' || left(sale_id::text, 8), 'Sale ' || sale_id, amount, amount, created_at
   from booked, lateral (select case kind when 'SALE' then total + discount else cost end as amount) entry`,
  // The planner takes a new store for one without accounts, and would go through all sales once for each.
  'analyze chart_of_accounts',
  `insert into journal_entry_lines (journal_entry_id, store_id, account_id, description, debit_amount, credit_amount, line_number)
   select b.id, $1, a.id, a.account_name, l.debit, l.credit, l.number
   from booked b cross join lateral (values
     ('SALE', 1, paid_into, total, 0), ('SALE', 2, '4001', 0, total + discount), ('SALE', 3, '4003', discount, 0),
     ('SALE_COGS', 1, '5001', cost, 0), ('SALE_COGS', 2, '1201', 0, cost)
   ) l (kind, number, code, debit, credit)
   join chart_of_accounts a on a.store_id = $1 and a.account_code = l.code
   where l.kind = b.kind and l.debit + l.credit > 0`,
  'analyze journal_entries, journal_entry_lines',
  'select app.rebuild_ledger_days($1)',
  `update chart_of_accounts a set balance = case s.normal_balance when 'DEBIT' then s.net_debit else -s.net_debit end
   from app.ledger_sums($1, null, null) s where s.account_id = a.id`,
])
