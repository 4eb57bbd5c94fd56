/*
 * Reads the agency apps available to a store, installs or updates one, and turns one on or off.
 * Each of the three RPCs is preceded by setStoreContext for the same store, and its answer goes
 * through unwrap.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { saveExtensionSecret } from '@/services/integrations/extensions-service'
import { mergedRecord } from '@/shared/forms/merged-edits'

export async function listAvailableAgencyApps(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('store_available_agency_apps', { p_store_id: storeId }))
}

export type AgencyApp = Awaited<ReturnType<typeof listAvailableAgencyApps>>[number]

interface Installation {
  /** As the form showed it. */
  app: AgencyApp
  config: Record<string, Json>
  /** A blank one keeps what is stored. */
  secrets: { alias: string; secret: string }[]
}

export async function installAgencyApp(
  storeId: string,
  { app, config, secrets }: Installation,
): Promise<void> {
  // The stored config is laid over the form's, so stored values win where both have a key. If the
  // app is no longer listed, the form's config is returned alone.
  const readAgain = async () => {
    const storedApps = await listAvailableAgencyApps(storeId)
    return { ...config, ...storedApps.find(({ id }) => id === app.id)?.config }
  }
  // A first install has no earlier config to merge with, so the form's goes as it is.
  const merged = app.installed ? await mergedRecord(config, app.config ?? {}, readAgain) : config
  const refs: Json[] = []
  // Only the alias and vault id reach the install call, not the typed text. Secrets are saved one
  // after another before it, so a failure here stops the install but leaves those already saved.
  for (const typed of secrets.filter(({ secret }) => secret)) {
    const { alias, vault_id } = await saveExtensionSecret(storeId, typed)
    refs.push({ alias, vault_id })
  }
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('agency_extension_install', {
      p_store_id: storeId,
      p_extension_id: app.id,
      p_config: merged,
      p_secret_refs: refs.length ? refs : null,
    }),
  )
}

export async function setAgencyAppEnabled(
  storeId: string,
  { id, enabled }: { id: string; enabled: boolean },
) {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('agency_extension_set_enabled', {
      p_store_id: storeId,
      p_extension_id: id,
      p_enabled: enabled,
    }),
  )
}
