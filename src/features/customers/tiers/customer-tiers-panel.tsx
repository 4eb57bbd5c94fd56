/*
 * Holds the tiers tab in three parts: summary cards, header buttons and the list itself. They pass
 * nothing to each other; each reads the same tiers query, so they share one cache entry and a
 * write in one part refreshes the others through invalidation. Creating and editing happen in
 * `TierDialog`, assigning in `AssignTierDialog`, and only deletion is done here directly.
 */
import { useQuery } from '@tanstack/react-query'
import { Award, Eye, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { PanelHeading } from '../panel-parts'
import { StatCardsGrid } from '../stat-cards-grid'
import { AssignTierDialog } from './assign-tier-dialog'
import { DEFAULT_CUSTOMER_TIERS } from './tier-defaults'
import { TierDialog } from './tier-dialog'
import { tierFeedback } from './tier-feedback'
import { TierMembersDialog } from './tier-members-dialog'
import { TierName } from './tier-name'
import { type CustomerTier, createTiers, deleteTier, tiersQuery } from './tiers-service'

/**
 * The tiered count is what remains after the untiered: of 200 customers with 50 untiered, 150 are
 * tiered, which shows as 75%. With no customers the percentage is left out, which avoids dividing
 * by zero.
 */
export function TiersSummary() {
  const { data, isLoading } = useQuery(tiersQuery(useStoreId()))
  // The 0 is only a stand-by for the arithmetic; until the data is there, the card gets undefined
  // and not 0.
  const tieredCount = data ? data.total - data.untiered : 0
  return (
    <StatCardsGrid
      loading={isLoading}
      metrics={[
        { label: 'Total Customers', value: data?.total },
        { label: 'Tiers', value: data?.tiers.length },
        {
          label: 'Tiered Customers',
          value: data && tieredCount,
          sublabel: data?.total ? `${Math.round((tieredCount * 100) / data.total)}% of customers` : undefined,
        },
        { label: 'Untiered', value: data?.untiered },
      ]}
    />
  )
}

/** The page header's buttons for this tab. */
export function TierButtons() {
  const tiers = useQuery(tiersQuery(useStoreId())).data?.tiers
  // One state for both dialogs, so they can't be open together.
  const [openedDialog, setOpenedDialog] = useState<'add' | 'assign'>()
  // The ids are made once per mount and not per click. `createTiers` upserts, so a second try
  // after a lost reply writes the same rows again and adds no duplicates.
  const [defaults] = useState(() => DEFAULT_CUSTOMER_TIERS.map((tier) => ({ ...tier, id: newId() })))
  const createDefaults = useStoreMutation({
    mutationFn: (storeId) => createTiers(storeId, defaults),
    ...tierFeedback('Default tiers created', 'Failed to create default tiers'),
  })
  // Before the tiers are known, "Create Defaults" might be offered to a store that already has
  // some. The hooks stand above this return because their order must not change between renders.
  if (!tiers) return null
  // Without tiers the defaults are offered and assigning is disabled, with the button's title
  // giving the reason.
  const hasTiers = tiers.length > 0
  const close = () => setOpenedDialog(undefined)
  return (
    <>
      {!hasTiers && (
        <Button busy={createDefaults.isPending} onClick={() => createDefaults.mutate()}>
          Create Defaults
        </Button>
      )}
      <Button
        disabled={!hasTiers}
        title={hasTiers ? 'Assign customers to a tier' : 'Create a tier first'}
        onClick={() => setOpenedDialog('assign')}
      >
        Assign to tier
      </Button>
      <Button variant="primary" icon={<Plus />} onClick={() => setOpenedDialog('add')}>
        Add Tier
      </Button>
      {openedDialog === 'add' && <TierDialog tiers={tiers} onClose={close} />}
      {openedDialog === 'assign' && <AssignTierDialog tiers={tiers} onClose={close} />}
    </>
  )
}

export function CustomerTiersPanel() {
  const query = useQuery(tiersQuery(useStoreId()))
  // Keeps the row as it was when clicked; a later refetch doesn't change the tier an open dialog
  // was given.
  const [viewedTier, setViewedTier] = useState<CustomerTier>()
  const [editedTier, setEditedTier] = useState<CustomerTier>()
  // Serves the empty list's button alone; the header's "Add Tier" has its own state in
  // `TierButtons`.
  const [isAdding, setIsAdding] = useState(false)
  const mayChange = usePermissions().mayDo('change_customers')
  const { confirm, dialog } = useConfirmDialog()
  const remove = useStoreMutation({
    mutationFn: deleteTier,
    ...tierFeedback('Tier deleted', 'Failed to delete tier'),
  })
  // Deletion removes only the tier's own row. Customers are tied to a tier by its name and not its
  // id, so they keep their value, and a new tier of that name counts them again.
  const askToDelete = async ({ id, name }: CustomerTier) => {
    const message = `Customers keep their tier value, and pricing rules for ${name} still apply to them.`
    const undo = 'To get the tier back, create one with the same name.'
    // The id is sent only after the user confirms; dismissing the prompt leaves everything as it
    // was.
    if (await confirm({ title: `Delete ${name}?`, message, confirmLabel: 'Delete', tone: 'danger', undo }))
      remove.mutate(id)
  }
  // Used twice, as the table's first column and as the main line of the compact layout.
  const name = (tier: CustomerTier) => <TierName tier={tier} />

  // The three columns are hidden on mobile, where `primary`, `secondary` and `trailing` carry the
  // same facts. Anyone who sees the list can view a tier's details, but editing, deleting and the
  // empty list's button need `mayChange`. The add and edit dialogs sit inside `QueryState` because
  // they need the loaded tiers; the members dialog runs its own query and can stay outside.
  return (
    <div className="flex flex-col gap-4">
      <PanelHeading
        title="Customer Tiers"
        description="Group customers into tiers and assign them for targeted marketing"
      />
      <QueryState query={query} errorTitle="Failed to load tiers">
        {({ tiers }) => (
          <>
            <ResponsiveDataList<(typeof tiers)[number]>
              label="Tiers"
              items={tiers}
              rowKey={({ id }) => id}
              columns={[
                {
                  key: 'tier',
                  header: 'Tier',
                  mobile: 'hidden',
                  className: 'font-medium text-ink',
                  cell: name,
                },
                {
                  key: 'description',
                  header: 'Description',
                  mobile: 'hidden',
                  // `||` gives the dash for an empty description as well as for null.
                  cell: (tier) => tier.description || '—',
                },
                {
                  key: 'count',
                  header: 'Customers',
                  mobile: 'hidden',
                  numeric: true,
                  // Not a column of the tier's row: `getTiers` adds it from a separate count.
                  cell: (tier) => tier.customer_count,
                },
              ]}
              primary={name}
              secondary={(tier) => tier.description}
              trailing={(tier) => formatCount(tier.customer_count, 'customer')}
              actionsHeader="Actions"
              actions={(tier) => (
                <>
                  <IconButton
                    size="sm"
                    label="View tier details"
                    icon={<Eye />}
                    onClick={() => setViewedTier(tier)}
                  />
                  {mayChange && (
                    <>
                      <IconButton
                        size="sm"
                        label="Edit tier"
                        icon={<Pencil />}
                        onClick={() => setEditedTier(tier)}
                      />
                      <IconButton
                        size="sm"
                        label="Delete tier"
                        icon={<Trash2 />}
                        onClick={() => askToDelete(tier)}
                      />
                    </>
                  )}
                </>
              )}
              empty={
                <EmptyState
                  icon={<Award />}
                  title="No tiers yet"
                  description="A tier groups customers, for prices and offers of their own."
                  action={
                    mayChange && (
                      <Button variant="primary" onClick={() => setIsAdding(true)}>
                        Create your first tier
                      </Button>
                    )
                  }
                />
              }
            />
            {isAdding && <TierDialog tiers={tiers} onClose={() => setIsAdding(false)} />}
            {editedTier && (
              <TierDialog tier={editedTier} tiers={tiers} onClose={() => setEditedTier(undefined)} />
            )}
          </>
        )}
      </QueryState>
      {viewedTier && <TierMembersDialog tier={viewedTier} onClose={() => setViewedTier(undefined)} />}
      {dialog}
    </div>
  )
}
