import type { SectionProps } from '../../section-props'
import { AGENCY_APP_SECTION } from './agency-app-tab-id'
import { AgencyAppsPanel } from './agency-apps-panel'

export default function AgencyAppSection({ sectionId }: SectionProps) {
  return <AgencyAppsPanel onlyId={sectionId.slice(AGENCY_APP_SECTION.length)} />
}
