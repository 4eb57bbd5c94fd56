import type { Backend } from '../backend.ts'

/**
 * Stores the settings that procedures obey. Without a mode the stored one stays, so a forgotten variable changes nothing.
 * What a marketplace owes outlasts it: payouts and earnings stay open once it has taken an order, unless an operator has
 * decided on them.
 */
export async function applyDeploymentSettings({ database, settings }: Backend): Promise<void> {
  await database.query(
    `update deployment_config set feature_overrides = feature_overrides || '{"payouts.operator_managed": true}'
     where coalesce($1, mode) <> 'marketplace' and not feature_overrides ? 'payouts.operator_managed'
       and exists (select from marketplace_order_groups)`,
    [settings.deploymentMode],
  )
  await database.query(
    `update deployment_config set mode = coalesce($1, mode), stores_a_day = $2
     where (mode, stores_a_day) is distinct from (coalesce($1, mode), $2::integer)`,
    [settings.deploymentMode, settings.storesPerDay],
  )
}
