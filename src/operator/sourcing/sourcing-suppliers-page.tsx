/*
 * Shows sourcing suppliers by verification tier and opens one for review. The selected tab picks
 * the query, whose rows fill the list, and clicking a row or its eye button puts that supplier
 * into state, which mounts the review drawer. Closing the drawer clears the state again.
 */
import { useQuery } from '@tanstack/react-query'
import { Eye, Factory } from 'lucide-react'
import { useState } from 'react'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatusTabs } from '../filters/status-tabs'
import { type SourcingSupplier, sourcingSuppliersQuery } from './sourcing-service'
import { SupplierReviewDrawer } from './supplier-review-drawer'
import { TierBadge, VERIFICATION_TIER_TABS } from './tier-badge'

/**
 * Serves both the tier column and the list's `trailing` slot.
 */
const badgeOf = (row: SourcingSupplier) => <TierBadge tier={row.verification_tier} />

/**
 * The columns hidden on mobile are the ones whose content the list also receives as `primary`,
 * `secondary` and `trailing`; showing them there too would repeat the name and the tier.
 */
const COLUMNS: DataListColumn<SourcingSupplier>[] = [
  {
    key: 'supplier',
    header: 'Supplier',
    mobile: 'hidden',
    cell: (row) => (
      <>
        <div className="font-medium text-ink">{row.display_name}</div>
        <div className="text-xs">{row.legal_name}</div>
      </>
    ),
  },
  { key: 'country', header: 'Country', cell: (row) => row.country ?? '—' },
  { key: 'tier', header: 'Tier', mobile: 'hidden', cell: badgeOf },
  { key: 'orders', header: 'Orders', numeric: true, cell: (row) => row.transacted_order_count },
  {
    key: 'source',
    header: 'Source',
    cell: (row) => (row.enlisted_by_operator ? 'Operator-enlisted' : 'Self-onboarded'),
  },
]

export default function SourcingSuppliersPage() {
  // The tab's value goes into the query unchanged, so each tab must be a tier or “all”, which the
  // query treats as no tier filter.
  const [tier, setTier] = useTabParam(VERIFICATION_TIER_TABS)
  // Keeps the row as it was when opened, not its id. The drawer therefore holds its supplier even
  // if a refresh takes that row out of the current tab, but it does not pick up newer values while
  // it is open.
  const [openedSupplier, setOpenedSupplier] = useState<SourcingSupplier | null>(null)
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Sourcing Suppliers"
        description="Verified upstream suppliers. Review KYB documents and assign a verification tier."
      />
      <StatusTabs
        label="Verification tier"
        items={VERIFICATION_TIER_TABS}
        value={tier}
        onValueChange={setTier}
        query={useQuery(sourcingSuppliersQuery(tier))}
        errorTitle="Failed to load suppliers"
        empty={
          <EmptyState
            icon={<Factory />}
            title="No suppliers in this tier"
            description="There is no form for suppliers to apply on yet."
          />
        }
      >
        {(suppliers) => (
          <ResponsiveDataList
            label="Suppliers"
            items={suppliers}
            columns={COLUMNS}
            rowKey={(row) => row.id}
            primary={(row) => row.display_name}
            secondary={(row) => row.legal_name}
            trailing={badgeOf}
            actions={(row) => (
              <IconButton label="Review supplier" icon={<Eye />} onClick={() => setOpenedSupplier(row)} />
            )}
            onRowClick={setOpenedSupplier}
          />
        )}
      </StatusTabs>
      {openedSupplier && (
        <SupplierReviewDrawer supplier={openedSupplier} onClose={() => setOpenedSupplier(null)} />
      )}
    </div>
  )
}
