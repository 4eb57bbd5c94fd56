import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { ProviderInterface } from '@/services/integrations/extension-catalogue'
import { AGENCY_APPS_KEY } from '@/services/integrations/extensions-service'
import { AgencyAppCard } from './agency-app-card'
import { listAvailableAgencyApps } from './agency-apps-service'

/** The app with this id, those that provide an interface, or else all that have no tab of their own. */
export function AgencyAppsPanel({ onlyId, provides }: { onlyId?: string; provides?: ProviderInterface }) {
  const { mayDo } = usePermissions()
  const { data: apps = [] } = useStoreQuery(AGENCY_APPS_KEY, listAvailableAgencyApps, {
    enabled: mayDo('see_agency_apps'),
  })
  return apps
    .filter((app) => (onlyId ? app.id === onlyId : provides ? app.provides === provides : !app.surface?.tab))
    .map((app) => <AgencyAppCard key={`${app.id}${JSON.stringify(app.manifest)}`} app={app} />)
}
