import { insertInBulk } from '../../insert-in-bulk.ts'

/** 20,000 orders of two lines, and 1,000 threads of six messages. */
export default insertInBulk([
  `with placed as (
     insert into online_orders (store_id, order_number, customer_name, customer_email, subtotal, total_amount,
       order_status, payment_status, accounting_status, created_at)
     select $1::uuid, 'L' || left($1::uuid::text, 4) || n, 'Customer ' || n % 5000, 'customer' || n % 5000 || '@example.com',
       60, 60, (array['pending', 'processing', 'shipped', 'delivered'])[1 + n % 4], 'paid', 'complete', now() - n * interval '30 minutes'
     from generate_series(1, 20000) n returning id, store_id)
   insert into online_order_items (store_id, order_id, product_name, quantity, unit_price, total_price)
   select store_id, id, 'Product ' || n, 1, 30, 30 from placed, generate_series(1, 2) n`,
  `with opened as (
     insert into ecommerce_message_threads (store_id, customer_name, subject, last_message_at)
     select $1, 'Customer ' || n, 'Question ' || n, now() - n * interval '3 hours' from generate_series(1, 1000) n
     returning id, store_id, last_message_at)
   insert into ecommerce_messages (store_id, thread_id, sender_type, message_content, message_status, created_at)
   select store_id, id, case when n % 2 = 0 then 'store' else 'customer' end, 'Message ' || n, 'read',
     last_message_at - (6 - n) * interval '10 minutes'
   from opened, generate_series(1, 6) n`,
])
