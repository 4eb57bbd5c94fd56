/*
 * Shows the store's wholesale price lists and lets the user create one or open one to manage its
 * prices. The page keeps two states: whether the new-list dialog is up, and which list is open. A
 * newly created list goes straight into the second, so its empty items dialog follows the
 * creation. That dialog loads its own prices and opens the item form on top of itself, handing
 * over the loaded items so that the form can recognise variants already priced.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Star, Tags } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  type B2BPriceList,
  createWholesalePriceList,
  priceListItemsQuery,
  priceListsQuery,
} from '@/services/wholesale/prices-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { heightFor, PageFrame } from '@/shared/wholesale/page-frame'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useWhileShown } from '@/ui/use-while-shown'
import { PriceListItemModal } from './price-list-item-modal'

/**
 * Serves both as a row's primary content and as the name column. The column is hidden on mobile,
 * where the name would otherwise appear twice.
 */
const nameOf = (list: B2BPriceList) => (
  <>
    {list.is_default && (
      <Star
        role="img"
        aria-label="Default"
        className="mr-1.5 mb-0.5 inline size-3.5 fill-current text-warning"
      />
    )}
    {list.name}
  </>
)
/**
 * Shared in the same way by the trailing slot and the status column.
 */
const statusOf = (list: B2BPriceList) => (
  <StatusBadge tone={list.is_active ? 'success' : 'neutral'}>
    {list.is_active ? 'Active' : 'Inactive'}
  </StatusBadge>
)

export default function B2BPriceListsPage() {
  const query = useQuery(priceListsQuery(useStoreId()))
  const zone = useStoreTimezone()
  const [isAdding, setIsAdding] = useState(false)
  // Holds the list object as it was when clicked or created, not its id, so a refetch of the lists
  // doesn't change what the open dialog shows.
  const [open, setOpen] = useState<B2BPriceList | null>(null)
  // One element for two places, the page's header and the empty state, so both open the same
  // dialog.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setIsAdding(true)}>
      Add price list
    </Button>
  )
  // The new-list dialog learns from the loaded lists whether it is making the first one. A list
  // that has no entry in the counts shows 0 items.
  return (
    <PageFrame
      query={query}
      statCards={0}
      title="Price Lists"
      description="Wholesale prices with tier breaks and minimum order quantities."
      errorTitle="Failed to load price lists"
      action={add}
    >
      {({ lists, counts }) => (
        <>
          <ResponsiveDataList
            label="Price lists"
            items={lists}
            rowKey={(list) => list.id}
            primary={nameOf}
            trailing={statusOf}
            columns={[
              {
                key: 'name',
                header: 'Name',
                mobile: 'hidden',
                wraps: true,
                className: 'font-medium text-ink',
                cell: nameOf,
              },
              { key: 'currency', header: 'Currency', cell: (list) => list.currency },
              { key: 'items', header: 'Items', numeric: true, cell: (list) => counts[list.id] ?? 0 },
              { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
              { key: 'created', header: 'Created', cell: (list) => formatStoreDate(list.created_at, zone) },
            ]}
            actions={(list) => (
              <Button size="sm" onClick={() => setOpen(list)}>
                Manage items
              </Button>
            )}
            empty={
              <EmptyState
                icon={<Tags />}
                title="No price lists yet"
                description="Create a wholesale price list, then set per-variant prices with tier breaks and minimum order quantities."
                action={add}
              />
            }
          />
          {isAdding && (
            <NewListDialog
              isFirst={lists.length === 0}
              onCreated={setOpen}
              onClose={() => setIsAdding(false)}
            />
          )}
          {open && <ItemsDialog list={open} onClose={() => setOpen(null)} />}
        </>
      )}
    </PageFrame>
  )
}

function NewListDialog({
  isFirst,
  onCreated,
  onClose,
}: {
  /**
   * Sent as is_default, so the first list becomes the default without the user choosing it. Lists
   * created later send false.
   */
  isFirst: boolean
  /**
   * Gets the list as the server call returned it, and the page uses it to open the items dialog.
   */
  onCreated: (list: B2BPriceList) => void
  onClose: () => void
}) {
  const { currencyCode } = useCurrency()
  // React runs newId when the dialog mounts and keeps the result. A second submit after a failure
  // therefore sends the same id again, while reopening the dialog makes a new one.
  const [id] = useState(newId)
  const create = useStoreMutation({
    mutationFn: createWholesalePriceList,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Price list created',
    errorToast: failureToast('Create failed'),
    onSuccess: useWhileShown((list: B2BPriceList) => {
      // Closes this dialog before opening the next. The two set separate states of the page, so a
      // created list never leaves the name form standing under its items.
      onClose()
      onCreated(list)
    }),
  })
  // The name is checked twice: the submit button stays disabled while the trimmed name is empty,
  // and the schema requires one on submit.
  const form = useZodForm({
    schema: z.object({ name: requiredText('Name the list') }),
    defaultValues: { name: '' },
    // The form has no currency field: the list takes the currency code of useCurrency at the time
    // of submitting. Returning the promise lets the form wait for the creation.
    onSubmit: ({ name }) => create.mutateAsync({ id, name, currency: currencyCode, is_default: isFirst }),
  })
  return (
    <FormDialog
      form={form}
      title="New price list"
      submitLabel="Create list"
      pendingLabel="Creating…"
      submitDisabled={!form.watch('name').trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="List name"
        placeholder="e.g. Standard wholesale"
        hint={isFirst && 'Your first list is set as the default.'}
      />
    </FormDialog>
  )
}

/**
 * Shows one list's prices and leads to the form that adds or edits them. Rows have no edit button
 * of their own: an item is edited by choosing its variant in that form.
 */
function ItemsDialog({ list, onClose }: { list: B2BPriceList; onClose: () => void }) {
  // The list's id is part of what is asked for, so each list has its own prices, loaded when its
  // dialog mounts.
  const query = useQuery(priceListItemsQuery(useStoreId(), list.id))
  const { formatPrice } = useCurrency()
  const [isEditing, setIsEditing] = useState(false)
  // Used in the footer and, passed through firstStep with a label for the first price, in the
  // empty state.
  const edit = (
    <Button variant="primary" icon={<Plus />} onClick={() => setIsEditing(true)}>
      Add / edit item
    </Button>
  )
  // The description is for lists other than the default, since it explains how they give way to
  // it: if both price the same item, the default list's price counts. The item form is rendered
  // inside this dialog, so closing the form returns the user to the prices.
  return (
    <Dialog
      size="lg"
      title={
        <>
          {list.name} {list.is_default && <Badge>Default</Badge>}
        </>
      }
      description={
        !list.is_default &&
        'Every buyer pays these prices, but only for items that the default list lacks. To give one buyer a price of their own, send them a quote.'
      }
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Done</Button>
          {edit}
        </>
      }
    >
      <QueryState
        query={query}
        errorTitle="Failed to load the prices"
        empty={
          <EmptyState
            title="No items yet — add your first wholesale price."
            action={firstStep(edit, 'Add your first price')}
          />
        }
      >
        {(items) => (
          <ResponsiveDataList
            label="Prices"
            items={items}
            maxHeight={heightFor(items)}
            rowKey={(item) => item.id}
            primary={(item) => item.label}
            columns={[
              {
                key: 'variant',
                header: 'Variant',
                mobile: 'hidden',
                className: 'text-ink',
                // Hidden on mobile, where the label is already the row's primary content.
                cell: (item) => item.label,
              },
              {
                key: 'price',
                header: 'Unit price',
                numeric: true,
                cell: (item) => formatPrice(item.unit_price),
              },
              { key: 'moq', header: 'MOQ', numeric: true, cell: (item) => item.moq },
              { key: 'pack', header: 'Pack', numeric: true, cell: (item) => item.pack_size },
              { key: 'tiers', header: 'Tiers', numeric: true, cell: (item) => item.tier_breaks.length },
            ]}
          />
        )}
      </QueryState>
      {isEditing && (
        <PriceListItemModal listId={list.id} items={query.data ?? []} onClose={() => setIsEditing(false)} />
      )}
    </Dialog>
  )
}
