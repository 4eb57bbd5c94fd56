/*
 * Puts the agency apps panel above the extensions page and passes the page its store id.
 */
import { AgencyAppsPanel } from '@/shared/agency-apps/agency-apps-panel'
import type { SectionProps } from '../section-props'
import { ExtensionsPage } from './extensions-page'

export default function ExtensionsSection({ storeId }: SectionProps) {
  return (
    <>
      <AgencyAppsPanel />
      <ExtensionsPage storeId={storeId} />
    </>
  )
}
