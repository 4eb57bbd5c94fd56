import { Blocks } from 'lucide-react'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { AGENCY_APPS_KEY } from '@/services/integrations/extensions-service'
import { listAvailableAgencyApps } from '@/shared/agency-apps/agency-apps-service'
import { lazyPart } from '@/ui/lazy-part'
import type { IntegrationSectionTab } from '../../sections'
import { AGENCY_APP_SECTION } from './agency-app-tab-id'

const Section = lazyPart(() => import('./agency-app-section'))

export function useAgencyAppTabs() {
  const { data: apps = [], isPending } = useStoreQuery(AGENCY_APPS_KEY, listAvailableAgencyApps)
  const tabs = apps.flatMap(({ id, name, surface }): IntegrationSectionTab[] =>
    surface?.tab ? [{ id: AGENCY_APP_SECTION + id, name: surface.name || name, icon: Blocks, Section }] : [],
  )
  return { tabs, isPending }
}
