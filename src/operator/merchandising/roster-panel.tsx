/*
 * Lists the merchants that have opted in to one promotion, with their co-fund share and status.
 * The rows come from `rosterQuery`, and `QueryState` chooses between the loading, error, empty and
 * filled views. The cell functions for merchant and status serve twice, as table columns and as
 * the parts of the compact mobile row.
 */
import { useQuery } from '@tanstack/react-query'
import type { MarketplacePromoOptIn } from '@/services/placements/merchandising-client'
import { QueryState } from '@/shared/lists/query-state'
import { ShortId } from '@/shared/placements/short-id'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { rosterQuery } from './merchandising-service'

/**
 * Falls back to the shortened store id when the opt-in has no merchant name.
 */
const merchantOf = (optIn: MarketplacePromoOptIn) =>
  optIn.merchant_name ?? <ShortId id={optIn.merchant_store_id} />
const statusOf = ({ status }: MarketplacePromoOptIn) => (
  <StatusBadge tone={status === 'active' ? 'success' : 'danger'}>{status}</StatusBadge>
)

/**
 * Merchant and status are hidden as columns on mobile because the list shows them there through
 * `primary` and `trailing`; otherwise they would appear twice.
 */
const COLUMNS: DataListColumn<MarketplacePromoOptIn>[] = [
  { key: 'merchant', header: 'Merchant', mobile: 'hidden', cell: merchantOf },
  {
    key: 'share',
    header: 'Co-fund share',
    numeric: true,
    // The share is stored as a fraction and shown in whole percent: 0.3 becomes 30%, and 0.125
    // gives 12.5, which rounds to 13%.
    cell: (optIn) => `${Math.round(optIn.cofund_share * 100)}%`,
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
]

export function RosterPanel({ promotionId, onClose }: { promotionId: string; onClose: () => void }) {
  return (
    <Card
      title="Opt-in roster"
      actions={
        <Button size="sm" onClick={onClose}>
          Done
        </Button>
      }
    >
      <QueryState
        query={useQuery(rosterQuery(promotionId))}
        loading={<p className="text-ink-soft text-sm">Loading roster…</p>}
        errorTitle="Failed to load roster"
        empty={<p className="text-ink-soft text-sm">No merchants have opted in yet.</p>}
      >
        {(optIns) => (
          <ResponsiveDataList
            label="Opt-in roster"
            items={optIns}
            columns={COLUMNS}
            rowKey={(optIn) => optIn.id}
            primary={merchantOf}
            trailing={statusOf}
          />
        )}
      </QueryState>
    </Card>
  )
}
