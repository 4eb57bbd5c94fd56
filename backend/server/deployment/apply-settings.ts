import type { Backend } from '../backend.ts'

/**
 * Stores the settings that procedures obey. Without a mode the stored one stays, so a forgotten variable changes nothing.
 * What is owed outlasts the mode in which it arose. Payouts and earnings stay open once a marketplace has taken an order,
 * unless an operator has decided on them. So do the wholesale pages of a store with buyers when the platform leaves
 * supplier mode; afterwards operators decide who sells wholesale. Sellers who wait for the review of their listing sell
 * while nobody reviews them, and wait again afterwards.
 */
export async function applyDeploymentSettings({ database, settings }: Backend): Promise<void> {
  await database.query(
    `update deployment_config set feature_overrides = feature_overrides || '{"payouts.operator_managed": true}'
     where coalesce($1, mode) <> 'marketplace' and not feature_overrides ? 'payouts.operator_managed'
       and exists (select from marketplace_order_groups)`,
    [settings.deploymentMode],
  )
  await database.query(
    `update stores set b2b_enabled = true, vendor_type = coalesce(vendor_type, 'wholesaler')
     where b2b_enabled is not true and id in (select store_id from b2b_buyer_accounts)
       and (select mode = 'supplier' and coalesce($1, mode) <> 'supplier' from deployment_config)`,
    [settings.deploymentMode],
  )
  await database.query(
    `update deployment_config set mode = coalesce($1, mode), stores_a_day = $2
     where (mode, stores_a_day) is distinct from (coalesce($1, mode), $2::integer)`,
    [settings.deploymentMode, settings.storesPerDay],
  )
  await database.query(
    `update stores s set marketplace_status = waiting.status, listing_status = case when waiting.status is not null
       and exists (select from merchant_listing_reviews where merchant_store_id = s.id and status = 'pending') then 'pending' end
     from app.listing_gates g, app.waiting_status() waiting (status)
     where g.store_id = s.id and s.marketplace_status is distinct from waiting.status
       and coalesce(s.marketplace_status, 'pending_approval') = 'pending_approval'`,
  )
}
