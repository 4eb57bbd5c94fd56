import type { SectionProps } from '../section-props'
import { AgencyAppsPanel } from './agency-apps/agency-apps-panel'
import { ExtensionsPage } from './extensions-page'

export default function ExtensionsSection({ storeId }: SectionProps) {
  return (
    <>
      <AgencyAppsPanel />
      <ExtensionsPage storeId={storeId} />
    </>
  )
}
