/*
 * In marketplace mode, fills the advertising and merchandising tables. One fixed script creates
 * the slots, rate cards, collections and promotions; then one statement per store creates a
 * campaign and prices its bookings from the default rate cards, and a last insert opts the second
 * store in to a promotion. The later steps find their rows by slot key and by name, so the script
 * has to run first and its keys must match the ones used below it.
 */
import type { Demo } from '../demo-context.ts'

/**
 * The order of the statements matters: rate cards join to slots by slot_key, and collection items
 * join to collections by slug. A card's created_at is its slot's plus one minute per unit of its
 * rate, so the two homepage_hero cards fall 12 and 20 minutes after the slot and differ in time.
 */
const OFFER = `
  insert into ad_slots (slot_key, name, description, channel, placement_kind, capacity, context_scope,
    pricing_models, contention_strategy, auction_type, created_at)
  values
    ('homepage_hero', 'Homepage hero', 'The first rail on the homepage.', 'homepage', 'product', 1, 'global',
      '{cpd}', 'first_come', null, now() - interval '90 days'),
    ('search_top', 'Top of search', 'Above the results for a search term.', 'search', 'product', 2, 'search_term',
      '{cpc, cpm}', 'auction', 'second_price', now() - interval '89 days'),
    ('featured_shops', 'Featured shops', 'Your shop among the featured merchants.', 'featured_merchants',
      'merchant', 4, 'global', '{cpd}', 'first_come', null, now() - interval '88 days');

  insert into ad_rate_cards (slot_id, tier, pricing_model, unit_rate, floor_price, max_window_days, created_at)
  select s.id, r.tier, r.model, r.rate, r.floor, 30, s.created_at + r.rate * interval '1 minute'
  from ad_slots s join (values
    ('homepage_hero', 'default', 'cpd', 12, null), ('homepage_hero', 'gold', 'cpd', 20, null),
    ('search_top', 'default', 'cpc', 0.15, 0.1), ('search_top', 'default', 'cpm', 2.5, 2),
    ('featured_shops', 'default', 'cpd', 4, null)
  ) r (slot_key, tier, model, rate, floor) using (slot_key);

  insert into marketplace_collections (slug, name, description, placement_kind, collection_type, rules,
    show_on_homepage, display_priority)
  values
    ('editors-picks', 'Editor''s Picks', 'Chosen by hand each month.', 'product', 'manual', '{}', true, 0),
    ('best-sellers', 'Best sellers', null, 'product', 'auto', '{"auto_kind": "best_selling"}', true, 1),
    ('new-shops', 'New shops', null, 'merchant', 'auto', '{}', false, 2);

  insert into marketplace_collection_items (collection_id, merchant_store_id, product_id, sort_order)
  select c.id, p.store_id, p.product_id, row_number() over (order by p.store_name)
  from marketplace_collections c, (
    select distinct on (store_id) * from marketplace_products_view order by store_id, final_price desc, sku) p
  where c.slug = 'editors-picks';

  insert into marketplace_promotions (name, description, promo_type, value, funding_model, status, start_date, end_date)
  values
    ('Market Week', 'One week of savings across the market.', 'percentage', 15, 'opt_in', 'scheduled',
      current_date + 14, current_date + 21),
    ('Two for one weekend', 'Bring your own two-for-one offer.', 'bogo', 0, 'opt_in', 'scheduled',
      current_date + 30, current_date + 32),
    ('Welcome offer', null, 'percentage', 5, 'operator', 'draft', null, null)`

/** In a marketplace: ad slots with past, running and coming bookings, collections and promotions. */
export default async function seedPlacements({ backend, stores }: Demo): Promise<void> {
  if (backend.settings.deploymentMode !== 'marketplace') return
  const { database } = backend
  await database.script(OFFER)
  // Each window holds a slot key, the start in days from today's UTC midnight, and the length in
  // days. homepage_hero has a capacity of 1, and its two runs, days -30 to -23 and -2 to 5, do not
  // overlap.
  const bookings = [
    [
      stores.first,
      'Season favourites',
      [
        ['homepage_hero', -30, 7],
        ['featured_shops', -3, 14],
      ],
    ],
    [
      stores.second,
      'New arrivals',
      [
        ['homepage_hero', -2, 7],
        ['featured_shops', 5, 10],
      ],
    ],
  ] as const
  for (const [storeId, name, windows] of bookings) {
    // The price is the default rate times the days: homepage_hero for 7 days costs 12 * 7 = 84. A
    // run is over when start plus length is 0 or less, so -30 + 7 = -23 is stored as ended with 84
    // refunded and 0 paid, while -2 + 7 = 5 is active and paid in full. A run still to come is
    // stored as active too. The join yields one booking per default card, so a slot with two of
    // them, such as search_top, would be booked twice.
    await database.query(
      `with campaign as (
         insert into ad_campaigns (store_id, name, creative, promoted_product_ids, total_budget, created_at)
         values ($1, $2, '{"headline": "Fresh on the shelves"}',
           array(select id from products where store_id = $1 order by name limit 3), 500, now() - interval '40 days')
         returning id)
       insert into ad_bookings (slot_id, campaign_id, merchant_store_id, starts_at, ends_at, pricing_model, unit_rate,
         currency, amount, amount_paid, refund_amount, refunded_at, spent, status, created_at)
       select s.id, campaign.id, $1, starts, starts + days * interval '24 hours', 'cpd', r.unit_rate, r.currency,
         price, case when is_over then 0 else price end, case when is_over then price else 0 end,
         case when is_over then starts + days * interval '24 hours' end, 0,
         case when is_over then 'ended' else 'active' end, starts - interval '6 days'
       from campaign, jsonb_array_elements($3::text::jsonb) w
       join ad_slots s on s.slot_key = w ->> 0 join ad_rate_cards r on r.slot_id = s.id and r.tier = 'default',
       lateral (select (w ->> 1)::integer as ahead, (w ->> 2)::integer as days) span,
       lateral (select date_trunc('day', now(), 'UTC') + ahead * interval '24 hours' as starts,
         r.unit_rate * days as price, ahead + days <= 0 as is_over) terms`,
      [storeId, name, JSON.stringify(windows)],
    )
  }
  await database.query(
    `insert into marketplace_promotion_optins (marketplace_promotion_id, merchant_store_id, cofund_share)
     select id, $1, 0.5 from marketplace_promotions where name = 'Market Week'`,
    [stores.second],
  )
}
