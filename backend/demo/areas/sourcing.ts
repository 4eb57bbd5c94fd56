/*
 * Creates three suppliers with one listing each, then a request from the first store with a quote
 * on it. The offers go in first, because the request finds its listing among them.
 */
import type { Demo } from '../demo-context.ts'

/**
 * Each row follows the insert's parameters $1 to $8, so the order of the values must not change.
 */
const OFFERS = [
  [
    'Sidama Highland Exporters',
    'Ethiopia',
    'verified_transacted',
    'Washed Sidama green coffee, per kg',
    'Grade 1, screen 15 and up, in lined 60 kg sacks.',
    7.8,
    120,
    21,
  ],
  [
    'Kivu Tea Cooperative',
    'Rwanda',
    'verified_documents',
    'Orthodox black tea, per kg',
    'Whole leaf from smallholder gardens above 2,000 m.',
    5.4,
    50,
    14,
  ],
  [
    'Alcobaça Ceramics',
    'Portugal',
    'verified_documents',
    'Stoneware espresso cup',
    'Glazed in your colour, dishwasher safe.',
    2.95,
    240,
    35,
  ],
]

/** Verified suppliers with a listing each, and a request of the first store that one of them has quoted. */
export default async function addSourcingOffers({ backend: { database }, stores }: Demo): Promise<void> {
  for (const offer of OFFERS) {
    await database.query(
      `with supplier as (insert into sourcing_suppliers (display_name, country, verification_tier) values ($1, $2, $3) returning id)
       insert into sourcing_listings (supplier_id, title, description, currency, unit_price, moq, lead_time_days)
       select id, $4, $5, 'USD', $6, $7, $8 from supplier`,
      offer,
    )
  }
  // The minimum quantity of 120 picks out the Sidama listing; a second listing with 120 would get
  // a request and a quote too. The quote is for 240 at 7.45, against 7.8 listed.
  await database.query(
    `with request as (insert into sourcing_rfqs (buyer_store_id, listing_id, quantity, status)
       select $1, id, 240, 'quoted' from sourcing_listings where moq = 120 returning id)
     insert into sourcing_quotes (rfq_id, quantity, currency, unit_price, lead_time_days, status)
     select id, 240, 'USD', 7.45, 18, 'sent' from request`,
    [stores.first],
  )
}
