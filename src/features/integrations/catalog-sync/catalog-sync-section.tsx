/*
 * Renders the catalog sync screen of one store: the tab bar, the menu for adding a source, and the
 * dialogs these open. One query for the import sources feeds the source list, the ownership tab,
 * the Shopify notice and the two-way dialog, while the publish, history and inventory tabs get
 * just the store id. Local state holds the open tab, the kind of source being added, and the
 * two-way dialog with its locations. Coming back from Shopify can also open that last dialog,
 * without a click here.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useHiddenProviders } from '@/services/integrations/use-hidden-providers'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Menu, MenuItem } from '@/ui/menu'
import { Notice } from '@/ui/notice'
import type { SectionProps } from '../section-props'
import { SubTabBar } from '../sub-tab-bar'
import { sourcesQuery } from './catalog-sync-service'
import { FieldOwnershipTab } from './field-ownership-tab'
import { HistoryTab } from './history-tab'
import { PublishTab } from './publish-tab'
import { ReferenceTab } from './reference-tab'
import { ConnectDialog } from './shopify/connect-dialog'
import { InventorySyncTab } from './shopify/inventory-sync-tab'
import type { ShopifyLocation } from './shopify/shopify-service'
import { TwoWaySyncDialog } from './shopify/two-way-sync-dialog'
import { useShopifyReturn } from './shopify/use-shopify-return'
import { FeedSourceDialog } from './sources/feed-source-dialog'
import { ShopifyUrlDialog } from './sources/shopify-url-dialog'
import { SourceList } from './sources/source-list'

/**
 * `as const` keeps the ids as literals, and the type of the `tab` state is built from them. An id
 * added here also needs its own branch in the markup below: nothing checks that, and the tab would
 * open on an empty panel.
 */
const TABS = [
  { id: 'sources', label: 'Import Sources' },
  { id: 'ownership', label: 'Field Ownership' },
  { id: 'publish', label: 'Publish Catalog' },
  { id: 'history', label: 'Sync History' },
  { id: 'inventory', label: 'Inventory Sync' },
  { id: 'reference', label: 'Reference' },
] as const

/**
 * The ids do two jobs: they are compared with the hidden providers, and they choose which dialog
 * `adding` opens.
 */
const WAYS_TO_ADD = [
  {
    id: 'shopify',
    title: 'Connect Shopify store',
    badge: 'two-way',
    line: 'Log in to your Shopify store for real-time two-way inventory sync (recommended for Shopify sellers).',
  },
  {
    id: 'url',
    title: 'Import from a feed URL',
    badge: 'one-way',
    line: 'Pull from a Shopify products.json or any JSON/XML/CSV feed on a schedule. No login.',
  },
  {
    id: 'feed',
    title: 'Add a custom feed source',
    badge: 'one-way',
    line: 'Configure a feed URL + format + schedule manually.',
  },
] as const

export default function CatalogSyncSection({ storeId }: SectionProps) {
  const platform = usePlatformDisplayName()
  // Loaded whichever tab is open, because the two-way dialog needs the Shopify row on every one of
  // them.
  const sources = useQuery(sourcesQuery(storeId))
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('sources')
  // Holds one id or null, so at most one of the three add dialogs is open at a time.
  const [adding, setAdding] = useState<(typeof WAYS_TO_ADD)[number]['id'] | null>(null)
  // Null means closed. An empty list still opens the dialog, as the button in the notice does when
  // no locations are known yet.
  const [twoWay, setTwoWay] = useState<{ locations: ShopifyLocation[] } | null>(null)
  // One location leaves nothing to choose, so the dialog opens from two upwards. The state may be
  // set before the sources have loaded; the dialog then waits for `shopify` and appears once that
  // row is there.
  useShopifyReturn(storeId, (locations) => locations.length > 1 && setTwoWay({ locations }))
  // Undefined while the query is loading. The list comes newest first, so with several Shopify
  // sources this is the latest one.
  const shopify = sources.data?.find(({ source_type }) => source_type === 'shopify_pull')
  // Needs both an enabled source and no outstanding need for write access: an enabled source with
  // `needs_write_inventory` set still gets the "not running" notice.
  const isTwoWay = shopify?.is_enabled && !shopify.needs_write_inventory
  const hidden = useHiddenProviders()
  // With 'shopify' hidden, for example, the menu offers 'url' and 'feed'. Only the menu is
  // filtered: an existing Shopify source keeps its notice and dialog.
  const ways = WAYS_TO_ADD.filter(({ id }) => !hidden.includes(id))
  const stopAdding = () => setAdding(null)

  // Panels and dialogs are mounted only while their condition holds, so their own state starts
  // afresh each time. The ownership tab gets the list without 'push' sources, so a store that has
  // no other kind sees that tab's empty state.
  return (
    <>
      <div className="flex flex-wrap items-start justify-between gap-3">
        <div className="max-w-2xl">
          <h2 className="font-semibold text-ink text-lg">Catalog Sync</h2>
          <p className="text-ink-soft text-sm">
            Import products into {platform} from another system. Two ways: any feed/URL (one-way, on a
            schedule) or a connected Shopify store (real-time two-way inventory sync).
          </p>
        </div>
        {tab === 'sources' && (
          <Menu
            className="w-80"
            trigger={
              <Button variant="primary" icon={<Plus />}>
                Add source
              </Button>
            }
          >
            {ways.map(({ id, title, badge, line }) => (
              <MenuItem
                key={id}
                className="h-auto flex-col items-start gap-0.5 whitespace-normal py-2"
                onSelect={() => setAdding(id)}
              >
                <span className="flex items-center gap-2 font-medium">
                  {title} <Badge tone={id === 'shopify' ? 'success' : 'neutral'}>{badge}</Badge>
                </span>
                <span className="text-ink-soft text-xs">{line}</span>
              </MenuItem>
            ))}
          </Menu>
        )}
      </div>
      <SubTabBar tabs={TABS} value={tab} onChange={setTab} />
      {tab === 'sources' && shopify && (
        <Notice tone={isTwoWay ? 'success' : 'info'}>
          <span className="flex flex-wrap items-center justify-between gap-2">
            {isTwoWay
              ? `Two-way inventory sync is active — your Shopify store and ${platform} keep one stock count in step in real time.`
              : 'Two-way inventory sync with your Shopify store is not running.'}
            <Button size="sm" onClick={() => setTwoWay({ locations: [] })}>
              How it works & test connection
            </Button>
          </span>
        </Notice>
      )}
      {(tab === 'sources' || tab === 'ownership') && (
        <QueryState query={sources} loading={<FormSkeleton />} errorTitle="Failed to load ingestion sources.">
          {(all) =>
            tab === 'sources' ? (
              <SourceList storeId={storeId} sources={all} onAdd={() => setAdding('feed')} />
            ) : (
              <FieldOwnershipTab
                sources={all.filter(({ source_type }) => source_type !== 'push')}
                onShowSources={() => setTab('sources')}
              />
            )
          }
        </QueryState>
      )}
      {tab === 'publish' && <PublishTab storeId={storeId} />}
      {tab === 'history' && <HistoryTab storeId={storeId} />}
      {tab === 'inventory' && <InventorySyncTab storeId={storeId} />}
      {tab === 'reference' && <ReferenceTab />}

      {adding === 'shopify' && <ConnectDialog storeId={storeId} onClose={stopAdding} />}
      {adding === 'url' && <ShopifyUrlDialog storeId={storeId} onClose={stopAdding} />}
      {adding === 'feed' && <FeedSourceDialog onClose={stopAdding} />}
      {twoWay && shopify && (
        <TwoWaySyncDialog source={shopify} locations={twoWay.locations} onClose={() => setTwoWay(null)} />
      )}
    </>
  )
}
