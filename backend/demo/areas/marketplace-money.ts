import type { Demo } from '../demo-context.ts'

export const after = ['marketplace-orders']

/** A supplier to review; in a marketplace also a payout cycle, orders to fulfil and a dispute. */
export default async function seedMarketplaceMoney({ backend, stores }: Demo): Promise<void> {
  const { database } = backend
  await database.query(
    `insert into sourcing_suppliers (display_name, legal_name, country, contact_email)
     values ('Moshi Spice Growers', 'Moshi Spice Growers Ltd', 'Tanzania', 'export@moshi-spice.example')`,
  )
  if (backend.settings.deploymentMode !== 'marketplace') return

  await database.query(`update stores set fulfillment_mode = 'operator' where id = $1`, [stores.second])
  // The two newest checkouts are left for the next cycle. One made just when a cycle ends would be listed behind both.
  await database.query(
    `select from app.run_payout_cycle(null, (
       select created_at + interval '1 ms' from marketplace_order_splits group by 1 order by 1 desc offset 2 limit 1))`,
  )
  await database.query(
    `select app.mark_payout_paid(id, 'RTGS-20417')
     from (select id from marketplace_payouts order by net_payout desc limit 1) largest`,
  )
  await database.query(
    `insert into marketplace_disputes (order_id, reason, description)
     select order_id, 'not_as_described', 'One of the two items is a different size from the one in the listing.'
     from marketplace_order_splits order by created_at, gross_amount limit 1`,
  )
}
