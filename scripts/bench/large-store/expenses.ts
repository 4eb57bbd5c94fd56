import { insertInBulk } from '../../insert-in-bulk.ts'

/** 20,000 unpaid expenses over two years, and 100 recurring templates that are due. */
export default insertInBulk([
  `insert into expenses (store_id, category_id, amount, date, description, payment_method, status)
   select $1, ids[1 + n % cardinality(ids)], 100 + n % 900, current_date - n % 730, 'Expense ' || n, 'Bank Transfer',
     case when n % 10 = 0 then 'pending' else 'approved' end
   from generate_series(1, 20000) n, (select array_agg(id) as ids from expense_categories where store_id = $1) c`,
  `update expense_categories c set budget = 40000,
     spent = (select coalesce(sum(amount), 0) from expenses where category_id = c.id) where store_id = $1`,
  `insert into recurring_expense_templates (store_id, category_id, name, amount, frequency, start_date, next_due_date)
   select $1, ids[1 + n % cardinality(ids)], 'Contract ' || n, 500 + n, 'weekly', current_date - 7, current_date
   from generate_series(1, 100) n, (select array_agg(id) as ids from expense_categories where store_id = $1) c`,
])
