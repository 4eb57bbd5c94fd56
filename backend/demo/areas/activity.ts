/*
 * Fills a store's side tables by running a list of insert statements, most of which derive their
 * rows from sales, customers and products already in the database. Chance comes from a hash of the
 * row's own id or email, so a row gets the same roll each time it is asked, even twice within one
 * statement. The hash is widened to bigint before abs, because the smallest 32-bit integer has no
 * positive counterpart. Without matching source rows the derived statements simply insert nothing.
 */
import type { Demo } from '../demo-context.ts'

/** Chance that SQL works out of a row: a whole number from 0 up to the limit. */
const dice = (of: string, sides: number) => `(abs(hashtext(${of}::text)::bigint) % ${sides})`

/** What shopping leaves behind: payments at the till, printed receipts, full carts. Each follows from the purchases. */
const TRACES = [
  `insert into pending_c2b_payments (store_id, amount, phone_number, reference_code, transaction_id, status, expires_at, confirmed_at, outcome, sale_id, created_at)
   select $1, total, '2547' || (10000000 + ${dice('id', 9999)}), 'PAY-' || (extract(epoch from created_at) * 1000)::bigint, payment_reference,
     'confirmed', created_at + interval '9 minutes', created_at - interval '20 seconds', 'sale', id, created_at - interval '1 minute'
   from sales where store_id = $1 and payment_method = 'mpesa_c2b' and total > 0 and created_at > now() - interval '7 days'`,
  // A customer who paid after the till had given up, and one who sent too little.
  `insert into pending_c2b_payments (store_id, amount, phone_number, reference_code, transaction_id, status, expires_at, confirmed_at, created_at)
   select $1, amount, phone, 'PAY-' || number, number, 'confirmed', at, at, at
   from (values (1450, '254712000456', 'SKL4T7QX2M', now() - interval '5 hours'), (300, '254722000189', 'SKJ9B2WE5R', now() - interval '2 days'))
     late (amount, phone, number, at)`,
  `insert into printed_receipts_log (store_id, sale_id, printer_name, print_status, error_message, printed_by, created_at)
   select $1, id, 'Counter printer', case when jam then 'failed' else 'success' end, case when jam then 'Out of paper' end, created_by,
     created_at + interval '4 seconds'
   from sales, lateral (select ${dice('id', 60)} = 7 as jam) luck
   where store_id = $1 and created_at > now() - interval '30 days' and ${dice('id', 10)} < 7`,
  `insert into newsletter_subscribers (store_id, email, source, status, unsubscribed_at, created_at)
   select $1, email, case when ${dice('id', 3)} = 0 then 'checkout' else 'footer' end, case when gone then 'unsubscribed' else 'subscribed' end,
     case when gone then now() - interval '12 days' end, join_date + interval '1 hour'
   from customers, lateral (select ${dice('email', 11)} = 3 as gone) luck
   where store_id = $1 and email like '%@example.com' and ${dice('id', 5)} < 3 and join_date < now() - interval '13 days'`,
  `insert into wishlists (store_id, customer_id, product_id, created_at)
   select $1, m.id, p.id, now() - interval '5 days' from marketplace_customers m, products p
   where m.store_id = $1 and p.store_id = $1 and p.name in ('Swan Kettle', 'Karura Teapot', 'The Tea Road')`,
  `insert into shopping_carts (store_id, product_id, session_id, quantity, unit_price, total_price, created_at, updated_at)
   select $1, v.product_id, 'session_' || (extract(epoch from now()) * 1000)::bigint - who * 5000000 || '_k7' || who, 1, v.price, v.price,
     now() - who * interval '90 minutes', now() - who * interval '85 minutes'
   from (select product_id, price, (row_number() over (order by ${dice('id', 1000000)}))::integer as n from product_variants
     where store_id = $1 and is_default and price < 6000) v, lateral (select (v.n + 1) / 2 as who) visitor where v.n <= 12`,
  `insert into audit_log (store_id, occurred_at, actor_id, actor_type, actor_email, action, summary, entity_type, entity_id, entity_label, source)
   select $1, now() - a.ago::interval, u.id, 'user', u.email, a.action, a.summary, a.entity_type, $1::text, a.label, 'admin'
   from (values
     ('manager', '3 hours', 'products.update', 'New price', 'products', 'Rainy Season'), ('marketing', '1 day', 'promotions.update', 'End date moved', 'promotions', 'Stock-Up Ten'),
     ('owner', '2 days', 'user_stores.insert', 'Joined as staff', 'user_stores', 'staff@demo.test'), ('developer', '4 days', 'integration_settings.update', null, 'integration_settings', null),
     ('manager', '5 days', 'products.insert', null, 'products', 'Coffee Concentrate'), ('admin', '6 days', 'tax_settings.update', 'Prices include tax', 'tax_settings', null),
     ('manager', '8 days', 'products.update', 'Description', 'products', 'Karura Teapot'), ('owner', '11 days', 'stores.update', 'Telephone number', 'stores', 'Kettle & Crane')
   ) a (role, ago, action, summary, entity_type, label)
   join user_stores m on m.store_id = $1 and m.role = a.role join users u on u.id = m.user_id`,
]

/**
 * Times are counted from the source row, so that each trace fits its purchase: a sale at 12:00:00
 * gets a payment opened at 11:59:00, confirmed at 11:59:40 and expiring at 12:09:00. Newsletter
 * rows need a customer who joined over 13 days ago, because some unsubscribe 12 days ago and must
 * have subscribed before that. Carts take up to twelve variants, two to a visitor: (n + 1) / 2 in
 * whole numbers gives visitor 1 for n = 1 and 2, and visitor 6 for n = 11 and 12.
 */
export default async function seedActivity({ backend, stores }: Demo): Promise<void> {
  // Inside one transaction now() stands still, so all ages are measured from the same moment and
  // both rows of a visitor's cart get the same session id. A failing statement also undoes the
  // ones before it.
  await backend.database.transaction(async (inside) => {
    // The store id is the only parameter, so a new statement must use $1 and no other. None of
    // them reads a table that another one fills, so they do not depend on their order in the list.
    for (const statement of TRACES) await inside.query(statement, [stores.first])
  })
}
