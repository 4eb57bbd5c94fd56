import { insertInBulk } from '../../insert-in-bulk.ts'

/** A campaign with 200 weekly bookings of one slot, the last ten of them running or still to come. */
export default insertInBulk([
  `insert into ad_slots (slot_key, name, channel, placement_kind, capacity, pricing_models)
   select 'bench_rail', 'Homepage rail', 'homepage', 'product', 40, '{cpd}' from stores where id = $1
   on conflict do nothing`,
  `insert into ad_campaigns (store_id, name) values ($1, 'Always on')`,
  `insert into ad_bookings (slot_id, campaign_id, merchant_store_id, starts_at, ends_at, pricing_model, unit_rate,
     currency, amount, amount_paid, spent, status)
   select s.id, c.id, $1, current_date + n * 7, current_date + n * 7 + 7, 'cpd', 10, 'USD', 70, 70, 70,
     case when n < 0 then 'ended' else 'active' end
   from ad_slots s, ad_campaigns c, generate_series(-190, 9) n
   where s.slot_key = 'bench_rail' and c.store_id = $1 and c.name = 'Always on'`,
])
