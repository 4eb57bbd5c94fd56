/*
 * Places and pays up to six demo checkouts in marketplace mode and writes nothing in any other
 * mode. The database picks each shopper's basket, the code wraps it in one JSON request, and a
 * single statement places the checkout and pays exactly the amount and currency that placing it
 * returned.
 */
import { randomUUID } from 'node:crypto'
import type { Demo } from '../demo-context.ts'

const SHOPPERS = [
  'Achieng Odhiambo',
  'Brian Kiptoo',
  'Halima Yusuf',
  'Njeri Kamau',
  'Otieno Ouma',
  'Zawadi Mwangi',
]

/** In a marketplace: a commission rule, and six paid checkouts that span the stores. */
export default async function seedMarketplaceOrders({ backend }: Demo): Promise<void> {
  if (backend.settings.deploymentMode !== 'marketplace') return
  const { database } = backend
  await database.query(
    `insert into marketplace_commissions (name, commission_type, commission_value)
     select 'Standard commission', 'percentage', 8 where not exists (select from marketplace_commissions)`,
  )
  // The index is the offset into a store's items by falling price: shopper 0 gets two of the
  // dearest and shopper 5 two of the sixth. A store with too few matches adds no line.
  for (const [index, fullName] of SHOPPERS.entries()) {
    // One well-stocked item of each store that takes such an order at this hour.
    const items = await database.query(
      `select v.variant_id, 2 as quantity from stores s, lateral (
         select variant_id from marketplace_products_view where store_id = s.id and available_stock > 8
         order by final_price desc, sku offset $1::integer limit 1) v
       where app.quote_store(s.id, jsonb_build_array(jsonb_build_object('variant_id', v.variant_id, 'quantity', 2)),
         'pickup', null, null) ->> 'refusal' is null order by s.store_name`,
      [index],
    )
    // With no store able to take the order, this shopper is skipped and so is their DEMO number.
    if (!items.length) continue
    const email = `${fullName.toLowerCase().replace(' ', '.')}@example.test`
    const contact = { fullName, email, phone: `+25471200010${index}`, country: 'Kenya' }
    const request = {
      items,
      contact,
      fulfillment_method: 'pickup',
      payment_method: index % 3 ? 'mpesa' : 'card',
    }
    await database.query(
      `select app.apply_checkout_payment($3, (placed -> 'amount_minor')::numeric, placed ->> 'currency')
       from app.place_checkout($1::uuid, $2::text::jsonb, null, $3) placed`,
      [randomUUID(), JSON.stringify(request), `DEMO-${index + 1}`],
    )
  }
}
