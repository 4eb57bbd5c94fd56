/*
 * Combines the collections and promotions tabs under one header with one create button. The active
 * tab decides both the button's label and which dialog it opens, while the page alone holds the
 * flag for creating. Editing is left to the tabs, which open the same dialogs with an existing
 * record.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CollectionDialog } from './collection-dialog'
import { CollectionsTab } from './collections-tab'
import { MarketplacePromotionsTab } from './marketplace-promotions-tab'
import { PromotionDialog } from './promotion-dialog'

/**
 * The const assertion keeps the values as literal types, so comparisons such as tab ===
 * 'collections' are checked by the compiler.
 */
const TABS = [
  { value: 'collections', label: 'Collections' },
  { value: 'promotions', label: 'Marketplace Promotions' },
] as const

export default function MarketplaceMerchandisingPage() {
  const [tab, setTab] = useTabParam(TABS)
  const [isCreating, setIsCreating] = useState(false)
  // The capital letter is required for JSX to treat this variable as a component. It is rendered
  // with onClose alone, and CollectionDialog takes the absence of a record as a request to create.
  const CreateDialog = tab === 'collections' ? CollectionDialog : PromotionDialog
  const createButton = (
    <Button variant="primary" icon={<Plus />} onClick={() => setIsCreating(true)}>
      {tab === 'collections' ? 'New collection' : 'New promotion'}
    </Button>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Marketplace Merchandising"
        description="Curated collections and marketplace-wide promotions across all merchants"
        actions={createButton}
      />
      <Notice tone="warning">
        The built-in storefront shows none of these collections, and a marketplace promotion lowers no price
        there.
      </Notice>
      <Tabs label="Merchandising" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="collections">
          <CollectionsTab createButton={createButton} />
        </TabPanel>
        <TabPanel value="promotions">
          <MarketplacePromotionsTab createButton={createButton} />
        </TabPanel>
      </Tabs>
      {isCreating && <CreateDialog onClose={() => setIsCreating(false)} />}
    </div>
  )
}
