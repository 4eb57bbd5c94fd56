/*
 * Lays out the online store's back office as tabs under one page header. `SECTIONS` drives both
 * the tab list and the panels, and the chosen section comes from the `section` URL parameter
 * through `useTabParam`. The same value decides which button the header offers and which panels
 * are wrapped in a permission check.
 */
import { Layers, MapPin, MessageSquare, Package, Plus, Settings, Star } from 'lucide-react'
import { useState } from 'react'
import { Link, Navigate, useSearchParams } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { ACTIONS } from '@/foundation/backend/database'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { CustomerMessaging } from '@/shared/messaging/customer-messaging'
import { ReviewModeration } from '@/shared/reviews/review-moderation'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Button, buttonStyles } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CollectionDialog } from './collections/collection-dialog'
import { ProductCollections } from './collections/product-collections'
import { StoreLocationSettings } from './delivery/store-location-settings'
import { OnlineStoreSettingsSection } from './hours/online-store-settings-section'
import { ProductWebsiteManagement } from './products/product-website-management'

/**
 * Each `value` appears in the URL and is compared by name in the page below, so renaming one
 * breaks existing links and those comparisons. `as const` keeps the values as literal types, so
 * the compiler can check the comparisons. A `Body` is rendered without props and has to load what
 * it needs itself.
 */
const SECTIONS = [
  {
    value: 'products',
    label: 'Products',
    icon: <Package aria-hidden="true" />,
    Body: ProductWebsiteManagement,
  },
  {
    value: 'collections',
    label: 'Collections',
    icon: <Layers aria-hidden="true" />,
    Body: ProductCollections,
  },
  {
    value: 'messaging',
    label: 'Messages',
    icon: <MessageSquare aria-hidden="true" />,
    Body: CustomerMessaging,
  },
  { value: 'reviews', label: 'Reviews', icon: <Star aria-hidden="true" />, Body: ReviewModeration },
  {
    value: 'location',
    label: 'Location & Delivery',
    icon: <MapPin aria-hidden="true" />,
    Body: StoreLocationSettings,
  },
  {
    value: 'settings',
    label: 'Store Settings',
    icon: <Settings aria-hidden="true" />,
    Body: OnlineStoreSettingsSection,
  },
] as const

export default function EcommercePage() {
  const [parameters] = useSearchParams()
  const [section, setSection] = useTabParam(SECTIONS, 'section')
  // Held by the page because the button that sets it sits in the header, outside the collections
  // panel. The dialog is mounted only while this is true, so its state starts afresh on each
  // opening.
  const [isCreating, setIsCreating] = useState(false)
  const { hasPermission, mayDo } = usePermissions()
  const mayAddProducts = hasPermission(PERMISSIONS.MANAGE_INVENTORY)
  // Orders have a page of their own, so `?section=orders` leads there. `replace` keeps this
  // address out of the history, otherwise Back would land here and redirect again. The return has
  // to stay below the hooks, which must run in the same order on each render.
  if (parameters.get('section') === 'orders') return <Navigate to="/orders" replace />

  // The header button follows the open section: products link to the inventory's new product form,
  // collections open the dialog, and other sections show none. Both buttons also depend on the
  // user's rights.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="E-commerce Management"
        description="Manage your online store, products, and customer interactions"
        actions={
          section === 'products'
            ? mayAddProducts && (
                <Link to="/inventory?new=product" className={buttonStyles({ variant: 'primary' })}>
                  <Plus aria-hidden="true" />
                  Add Product
                </Link>
              )
            : section === 'collections' &&
              mayDo('change_product_collections') && (
                <Button variant="primary" icon={<Plus />} onClick={() => setIsCreating(true)}>
                  New Collection
                </Button>
              )
        }
      />
      <Tabs label="E-commerce" items={SECTIONS} value={section} onValueChange={setSection} asksFirst>
        {SECTIONS.map(({ value, Body }) => (
          <TabPanel key={value} value={value}>
            {value === 'location' || value === 'settings' ? (
              <ReadOnlyWithout permissions={ACTIONS.run_online_store.permissions}>
                <Body />
              </ReadOnlyWithout>
            ) : (
              <Body />
            )}
          </TabPanel>
        ))}
      </Tabs>
      {isCreating && <CollectionDialog onClose={() => setIsCreating(false)} />}
    </div>
  )
}
