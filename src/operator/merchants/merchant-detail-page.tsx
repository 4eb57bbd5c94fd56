/*
 * Shows one merchant with its facts, its capabilities and the buttons to suspend, reject or
 * reactivate it. The page takes the store id from the route, loads the merchant and passes it
 * down, so the parts below can count on a loaded store. `MerchantDetail` holds which enforcement
 * dialog is open and the reason typed for each action. Writes invalidate the merchant queries, and
 * the page then shows the store as it comes back.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useParams } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { BackToList } from '@/shared/lists/back-to-list'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { CapabilitiesCard } from './capabilities-card'
import { type Enforcement, EnforcementDialog } from './enforcement-dialog'
import { MERCHANT_STATUS_BADGES, StoreSourceBadge, StoreTypeBadge } from './merchant-badges'
import { MERCHANT_KEYS, type Merchant, merchantQuery, reactivateMerchant } from './merchants-service'

/**
 * Indexed directly with the listing status, so each possible value needs an entry. `as const`
 * keeps the tones as literals, which the badge's `tone` prop requires.
 */
const LISTING_STATUS_TONES = {
  approved: 'success',
  pending: 'warning',
  not_submitted: 'neutral',
  not_required: 'neutral',
} as const

/**
 * One element for two places: the header of a found merchant and the notice for one that isn't
 * found.
 */
const BACK = <BackToList to="/super/merchants">Back to merchants</BackToList>

/**
 * Shows two separate facts about standing: `Status` follows the suspension flag alone, while
 * `Marketplace status` shows its own column. The two can therefore differ, for example a suspended
 * store whose marketplace status is still active.
 */
function MerchantFacts({ store }: { store: Merchant }) {
  const zone = useStoreTimezone()
  const { marketplace_status: standing, is_suspended: suspended } = store
  // A store without a listing status gets one derived from its standing: `not_submitted` while
  // approval is pending, otherwise `not_required`. The result is never null, so it can index the
  // tones without a check.
  const listing = store.listing_status ?? (standing === 'pending_approval' ? 'not_submitted' : 'not_required')
  // `replace` with a string changes only the first underscore. That is enough here, since none of
  // the status values has more than one.
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
      <Card title="Details">
        <DetailList
          items={[
            {
              label: 'Status',
              value: (
                <StatusBadge tone={suspended ? 'danger' : 'success'}>
                  {suspended ? 'Suspended' : 'Active'}
                </StatusBadge>
              ),
            },
            { label: 'Email', value: store.email || '—' },
            { label: 'Phone', value: store.phone || '—' },
            { label: 'Country', value: store.country || '—' },
            { label: 'Created', value: formatStoreDateTime(store.created_at, zone) },
          ]}
        />
      </Card>
      <Card title="Marketplace">
        <DetailList
          items={[
            {
              label: 'Marketplace status',
              value: standing ? (
                <StatusBadge tone={MERCHANT_STATUS_BADGES[standing].tone}>
                  {standing.replace('_', ' ')}
                </StatusBadge>
              ) : (
                '—'
              ),
            },
            {
              label: 'Listing status',
              value: (
                <StatusBadge tone={LISTING_STATUS_TONES[listing]}>{listing.replace('_', ' ')}</StatusBadge>
              ),
            },
            { label: 'Joined marketplace', value: formatStoreDate(store.marketplace_joined_at, zone) },
            { label: 'Currency', value: store.currency || '—' },
            {
              label: 'Online store',
              value: store.online_store_enabled ? store.online_store_status : 'disabled',
            },
          ]}
        />
      </Card>
    </div>
  )
}

function MerchantDetail({ store }: { store: Merchant }) {
  // Holds the action whose dialog is open, or null for none. One state for both makes it
  // impossible to have the two dialogs open together.
  const [open, setOpen] = useState<Enforcement | null>(null)
  // Kept here because the dialog unmounts on closing and loses its form state. Each action has its
  // own draft, so a reason begun for a suspension doesn't turn up under a rejection.
  const [drafts, setDrafts] = useState({ suspend: '', reject: '' })
  // Reactivating doesn't reset the fulfilment mode, hence the longer toast for an
  // operator-fulfilled store: the operator goes on shipping its orders until the mode is changed
  // in the card below.
  const reactivate = useAppMutation({
    mutationFn: () => reactivateMerchant(store.id),
    invalidates: MERCHANT_KEYS,
    successToast: {
      title: 'Merchant reactivated',
      description:
        store.fulfillment_mode === 'operator'
          ? `You still ship the orders of ${store.store_name}. To leave that to them, choose “Merchant-fulfilled”.`
          : store.store_name,
      variant: 'success',
    },
    errorToast: 'Reactivate failed',
  })

  // A store that is suspended or rejected offers only Reactivate, any other offers Suspend and
  // Reject. The capabilities are locked while a reactivation is running, so that two writes to the
  // same store don't overlap from this page.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        back={BACK}
        title={store.store_name}
        description={
          <span className="flex flex-wrap items-center gap-2">
            {store.store_code}
            <StoreTypeBadge store={store} full />
            <StoreSourceBadge store={store} full />
          </span>
        }
        actions={
          store.is_suspended || store.marketplace_status === 'rejected' ? (
            <Button variant="primary" busy={reactivate.isPending} onClick={() => reactivate.mutate()}>
              Reactivate
            </Button>
          ) : (
            <>
              <Button onClick={() => setOpen('suspend')}>Suspend</Button>
              <Button onClick={() => setOpen('reject')}>Reject</Button>
            </>
          )
        }
      />
      <MerchantFacts store={store} />
      <CapabilitiesCard store={store} disabled={reactivate.isPending} />
      {open && (
        <EnforcementDialog
          store={store}
          action={open}
          draft={drafts[open]}
          onClose={(draft) => {
            // `open` still names the action being closed, so the text lands in the right draft and
            // the other one is kept. After a successful action the dialog passes an empty text,
            // which clears the draft.
            setDrafts({ ...drafts, [open]: draft })
            setOpen(null)
          }}
        />
      )}
    </div>
  )
}

export default function MerchantDetailPage() {
  // The default only satisfies the type, since route parameters may be undefined.
  const { storeId = '' } = useParams()
  // A finished query can still yield no store, which is shown as "not found" and kept apart from a
  // failed load. The `key` on `MerchantDetail` remounts it when the id changes, so an open dialog
  // or a drafted reason can't carry over to another merchant.
  return (
    <QueryState
      query={useQuery(merchantQuery(storeId))}
      errorTitle="Failed to load merchant"
      loading={<PageSkeleton statCards={0} body="charts" showHeaderAction={false} />}
    >
      {(store) =>
        store ? (
          <MerchantDetail key={store.id} store={store} />
        ) : (
          <Notice tone="danger" title="Merchant not found" action={BACK} />
        )
      }
    </QueryState>
  )
}
