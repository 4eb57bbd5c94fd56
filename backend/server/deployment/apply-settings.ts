import type { Backend } from '../backend.ts'

/**
 * Stores the settings that procedures obey. Without a mode the stored one stays, so a forgotten variable changes nothing.
 */
export async function applyDeploymentSettings({ database, settings }: Backend): Promise<void> {
  await database.query(
    `update deployment_config set mode = coalesce($1, mode), stores_a_day = $2
     where (mode, stores_a_day) is distinct from (coalesce($1, mode), $2::integer)`,
    [settings.deploymentMode, settings.storesPerDay],
  )
}
