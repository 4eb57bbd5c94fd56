import { AgencyAppsPanel } from '@/shared/agency-apps/agency-apps-panel'
import type { SectionProps } from '../../section-props'
import { AGENCY_APP_SECTION } from './agency-app-tab-id'

export default function AgencyAppSection({ sectionId }: SectionProps) {
  return <AgencyAppsPanel onlyId={sectionId.slice(AGENCY_APP_SECTION.length)} />
}
