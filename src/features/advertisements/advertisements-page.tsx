/*
 * Puts the advertising screens behind a gate and spreads them over three tabs: booking, campaigns
 * and performance. The selected tab is held by useTabParam, and the performance tab gets a
 * callback that switches to booking, so its empty state can lead there.
 */
import { ChartColumn, LayoutGrid, Megaphone } from 'lucide-react'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { AdvertisingGate } from '@/shared/placements/advertising-gate'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { AdCampaignsTab } from './ad-campaigns-tab'
import { AdPerformanceTab } from './ad-performance-tab'
import { SponsoredPlacementsTab } from './sponsored-placements-tab'

/**
 * The const assertion keeps the values as literal types instead of plain strings. Each value needs
 * a TabPanel with the same value below, or its tab would have no content.
 */
const AD_PAGE_TABS = [
  { value: 'browse', label: 'Browse & book', shortLabel: 'Book', icon: <LayoutGrid /> },
  { value: 'campaigns', label: 'My campaigns', shortLabel: 'Campaigns', icon: <Megaphone /> },
  { value: 'performance', label: 'Performance', icon: <ChartColumn /> },
] as const

export default function AdvertisementsPage() {
  // One state drives both the tab strip and the jump from the performance tab, so the two can't
  // disagree.
  const [tab, setTab] = useTabParam(AD_PAGE_TABS)
  return (
    <AdvertisingGate
      subject="advertisements"
      unavailable={{
        title: 'Advertisements aren’t available',
        description: 'Sponsored placements are only offered on marketplaces that have advertising turned on.',
      }}
    >
      <div className="flex flex-col gap-4">
        <PageHeader
          title="Advertisements"
          description="Book sponsored placements in the marketplace, and see what they cost."
        />
        <Tabs label="Advertising" items={AD_PAGE_TABS} value={tab} onValueChange={setTab}>
          <TabPanel value="browse">
            <SponsoredPlacementsTab />
          </TabPanel>
          <TabPanel value="campaigns">
            <AdCampaignsTab />
          </TabPanel>
          <TabPanel value="performance">
            <AdPerformanceTab onBook={() => setTab('browse')} />
          </TabPanel>
        </Tabs>
      </div>
    </AdvertisingGate>
  )
}
