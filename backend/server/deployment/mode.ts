import type { Backend } from '../backend.ts'

/** Stores the mode that the settings name. Without one the stored mode stays, so a forgotten variable changes nothing. */
export async function applyDeploymentMode({ database, settings }: Backend): Promise<void> {
  if (!settings.deploymentMode) return
  await database.query('update deployment_config set mode = $1 where mode <> $1', [settings.deploymentMode])
}
