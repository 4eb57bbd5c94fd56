import { useStoreQuery } from '@/foundation/store/use-store-query'
import { AgencyAppCard } from './agency-app-card'
import { AGENCY_APPS_KEY, listAvailableAgencyApps } from './agency-apps-service'

/** The app with this id, else those that have no tab of their own. */
export function AgencyAppsPanel({ onlyId }: { onlyId?: string }) {
  const { data: apps = [] } = useStoreQuery(AGENCY_APPS_KEY, listAvailableAgencyApps)
  return apps
    .filter((app) => (onlyId ? app.id === onlyId : !app.surface?.tab))
    .map((app) => <AgencyAppCard key={`${app.id}${JSON.stringify(app.manifest)}`} app={app} />)
}
