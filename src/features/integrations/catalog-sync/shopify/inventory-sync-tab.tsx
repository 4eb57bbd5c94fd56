/*
 * Lists the stock changes exchanged between the connected store and the platform, one page at a
 * time. The list state holds the page, the page goes into the log query, and the total in the
 * answer goes back to the list state for the pager. The Refresh button refetches the current page.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeftRight, RefreshCw } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { Pager } from '../../pager'
import { INVENTORY_LOG_PAGE_SIZE, inventorySyncLogQuery } from '../catalog-sync-service'

/**
 * Writes the plus sign itself, since a negative number already brings its minus: 3 shows as +3, -2
 * as -2, and 0 in the neutral colour without a sign.
 */
function Change({ delta }: { delta: number }) {
  if (delta > 0) return <span className="text-success-ink">+{delta}</span>
  return <span className={delta < 0 ? 'text-danger-ink' : 'text-ink-soft'}>{delta}</span>
}

export function InventorySyncTab({ storeId }: { storeId: string }) {
  const platform = usePlatformDisplayName()
  const timeZone = useStoreTimezone()
  // The query receives just the page number, so the page size must be the service's own constant.
  // Another number here would make the pager count pages that don't match the rows returned.
  const list = useListState({ filters: {}, pageSize: INVENTORY_LOG_PAGE_SIZE })
  const log = useQuery(inventorySyncLogQuery(storeId, list.page))
  // Labels for the origin codes of the log. They are built inside the component because two of
  // them need the platform's display name.
  const origins: Record<string, string> = {
    mv_sale: `${platform} sale`,
    mv_manual: `${platform} change`,
    external_sale: 'Store sale',
    external_adjust: 'Store update',
    reconcile: 'Reconciled (echo)',
  }

  // The button's busy state follows isFetching, so it also shows during a refetch while older rows
  // are on screen. The note about 500 events depends on the capped flag in the answer and is
  // absent until data has loaded.
  return (
    <>
      <div className="flex items-center justify-between gap-3">
        <p className="text-ink-soft text-sm">
          Real-time stock changes synced between your connected store and {platform} (newest first).
          {log.data?.capped && ' Showing the most recent 500 events.'}
        </p>
        <Button size="sm" icon={<RefreshCw />} busy={log.isFetching} onClick={() => log.refetch()}>
          Refresh
        </Button>
      </div>
      <QueryState
        query={log}
        empty={
          <EmptyState
            icon={<ArrowLeftRight />}
            title="No inventory sync events yet"
            description="Stock changes on either side will appear here once they sync."
          />
        }
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList
              label="Inventory sync events"
              items={rows}
              rowKey={({ id }) => id}
              primary={({ product_name }) => product_name}
              secondary={({ sku }) => <span className="font-mono">{sku}</span>}
              trailing={({ delta, resulting_stock }) => (
                <>
                  <Change delta={delta} />
                  <span className="block text-ink-soft text-xs">{resulting_stock} in stock</span>
                </>
              )}
              columns={[
                {
                  key: 'when',
                  header: 'When',
                  mobile: 'meta',
                  // Times are written in the store's time zone, not that of the viewer's browser.
                  cell: ({ created_at }) => formatStoreDateTime(created_at, timeZone),
                },
                {
                  key: 'product',
                  header: 'Product',
                  mobile: 'hidden',
                  // Name and SKU are already the primary and secondary content of the compact
                  // layout, so this column is hidden on mobile. The change and stock columns are
                  // hidden there for the same reason: trailing shows both.
                  cell: ({ product_name, sku }) => (
                    <>
                      <span className="text-ink">{product_name}</span>
                      <span className="block font-mono text-xs">{sku}</span>
                    </>
                  ),
                },
                {
                  key: 'direction',
                  header: 'Direction',
                  mobile: 'meta',
                  // Just 'inbound' is tested; a row with another direction reads as going from the
                  // platform to the store.
                  cell: ({ direction }) =>
                    direction === 'inbound' ? `Store → ${platform}` : `${platform} → Store`,
                },
                {
                  key: 'event',
                  header: 'Event',
                  mobile: 'meta',
                  // An origin without a label is shown by its raw code. A note appears only if it
                  // contains fail, block or missing in upper or lower case: "Push failed" gives a
                  // warning sign with the note as its tooltip and accessible name, while "ok"
                  // gives nothing.
                  cell: ({ origin, note }) => (
                    <>
                      {origins[origin] ?? origin}{' '}
                      {note && /fail|block|missing/i.test(note) && (
                        <span role="img" aria-label={note} title={note} className="text-warning-ink">
                          ⚠
                        </span>
                      )}
                    </>
                  ),
                },
                {
                  key: 'change',
                  header: 'Change',
                  mobile: 'hidden',
                  numeric: true,
                  cell: ({ delta }) => <Change delta={delta} />,
                },
                {
                  key: 'stock',
                  header: 'New stock',
                  mobile: 'hidden',
                  numeric: true,
                  // The stock that resulted from this event, as recorded in the row; it isn't
                  // worked out from delta here.
                  cell: ({ resulting_stock }) => resulting_stock,
                },
              ]}
            />

            <Pager {...list.pagination(total)} suffix={` · ${total} events`} />
          </>
        )}
      </QueryState>
    </>
  )
}
