/*
 * Builds the recommendations page as a set of tabs. Trending products and search rules have panels
 * of their own, and the five tabs between them are generated from CHOOSER_PANELS, each with its
 * own ChooserPanel and so its own chosen option. The selected tab is held by useTabParam.
 */
import { useTabParam } from '@/shared/lists/use-tab-param'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CHOOSER_PANELS } from './chooser-panels'
import { ChooserPanel, TrendingProductsPanel } from './recommendation-panels'
import { SearchRulesPanel } from './search-rules-panel'

/**
 * The five middle values must equal the keys of CHOOSER_PANELS, since those keys become the panel
 * values. The order here sets the order of the tabs, whatever the order of the entries there.
 */
const TABS = [
  { value: 'trending', label: 'Trending Products', shortLabel: 'Trending' },
  { value: 'similar', label: 'Similar Products', shortLabel: 'Similar' },
  { value: 'next', label: 'Next Likely', shortLabel: 'Next' },
  { value: 'also-bought', label: 'Frequently Bought Together', shortLabel: 'Frequently' },
  { value: 'personalized', label: 'Customer Recommendations', shortLabel: 'Customer' },
  { value: 'bundles', label: 'Smart Bundles', shortLabel: 'Smart' },
  { value: 'search-rules', label: 'Search Rules', shortLabel: 'Search' },
] as const

export default function RecommendationsPage() {
  const [tab, setTab] = useTabParam(TABS)
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Recommendation Engine"
        description="Preview product recommendations for your store"
      />
      <Tabs label="Recommendations" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="trending">
          <TrendingProductsPanel />
        </TabPanel>
        {Object.entries(CHOOSER_PANELS).map(([value, texts]) => (
          <TabPanel key={value} value={value}>
            <ChooserPanel texts={texts} />
          </TabPanel>
        ))}
        <TabPanel value="search-rules">
          <SearchRulesPanel />
        </TabPanel>
      </Tabs>
    </div>
  )
}
