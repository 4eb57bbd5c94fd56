/*
 * Adds and removes the hand-picked items of one collection. The collection's placement_kind shapes
 * the whole panel: for 'merchant' the merchant itself is the item, while for other kinds a second
 * picker searches the records of the chosen merchant. Both mutations name the collection queries
 * for invalidation, and the list below is drawn from the members query.
 */
import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { NumberField, SearchableSelectField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { wordsOf } from '@/shared/placements/choices'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import type { SelectOption } from '@/ui/searchable-select'
import { toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import {
  addCollectionItem,
  COLLECTION_KEYS,
  collectionChoicesQuery,
  collectionMembersQuery,
  type MerchandisingCollection,
  type MerchandisingCollectionItem,
  merchantOptionsQuery,
  removeCollectionItem,
} from './merchandising-service'

/**
 * An empty merchantId or recordId gets through parsing, because whether a record is needed depends
 * on the collection's kind; the submit handler checks both. An empty sort field turns from null
 * into 0.
 */
const schema = z.object({
  merchantId: z.string(),
  recordId: optionalText(),
  sort: z.number().nullable().transform(Number),
})

export function CollectionItemsPanel({
  collection,
  onClose,
}: {
  collection: MerchandisingCollection
  onClose: () => void
}) {
  const kind = collection.placement_kind
  const query = useQuery(collectionMembersQuery(collection.id))
  // Until this list arrives the merchant picker has no options, and the record picker stays
  // disabled because no merchant is chosen.
  const merchants = useQuery(merchantOptionsQuery).data ?? []
  const add = useAppMutation({
    mutationFn: addCollectionItem,
    invalidates: COLLECTION_KEYS,
    errorToast: 'Add failed',
  })
  const remove = useAppMutation({
    mutationFn: removeCollectionItem,
    invalidates: COLLECTION_KEYS,
    errorToast: 'Remove failed',
  })
  const { confirm, dialog } = useConfirmDialog()
  const askToRemove = async (id: string) => {
    const isConfirmed = await confirm({
      title: 'Remove this item?',
      message: `“${collection.name}” no longer shows it.`,
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: 'You can add it again.',
    })
    // Each row compares remove.pendingInput with its own item id, so this must be the bare id for
    // the right button to show as busy.
    if (isConfirmed) remove.mutate(id)
  }
  const form = useZodForm({
    schema,
    defaultValues: { merchantId: '', recordId: '', sort: 0 },
    // A failed check shows a toast and returns before the add, leaving the entries in the form.
    // The record check skips kind 'merchant', whose form has no record picker.
    onSubmit: async ({ merchantId, recordId, sort }): Promise<void> => {
      if (!merchantId) return toastError('Pick a merchant')
      if (!recordId && kind !== 'merchant') return toastError(`Pick a ${kind}`)
      // The one recordId goes into the column that fits the kind, and the other is null. For a
      // 'product' collection, record p1 gives product_id p1 and promotion_id null; for 'merchant'
      // both are null.
      await add.mutateAsync({
        collection_id: collection.id,
        merchant_store_id: merchantId,
        product_id: kind === 'product' ? recordId : null,
        promotion_id: kind === 'promotion' ? recordId : null,
        sort_order: sort,
      })
      // Reached only once the add has resolved. A rejected add throws at the await above, so the
      // operator's entries are still there for another try.
      form.discard()
    },
  })

  const [searchText, setSearchText] = useState('')
  const merchantId = form.watch('merchantId')
  // The typed text is debounced before it becomes part of the query, so requests don't follow
  // every keystroke, and trimmed so that "mug" and "mug " ask for the same thing. The debounce
  // hook sits in the argument list but still runs on every render, as hooks must.
  const choices = useQuery(collectionChoicesQuery(kind, merchantId, useDebouncedValue(searchText).trim()))
  /** What a further search may no longer find. */
  const [pickedOptions, setPickedOptions] = useState<SelectOption[]>([])
  // Keeps the picked record selectable while the search moves on. With A picked, results [A, B]
  // give [A, B] without a second A, and results [] still give [A]. With nothing picked, the
  // results pass through unchanged.
  const options = [
    ...pickedOptions,
    ...(choices.data ?? []).filter(({ value }) => value !== pickedOptions[0]?.value),
  ]
  const merchantOf = ({ merchant_name }: MerchandisingCollectionItem) => merchant_name
  // The columns hidden on mobile are those whose content the list repeats elsewhere: the merchant
  // as the primary text and the sort order as the trailing "#" text. The record column is filtered
  // out at render when the kind is 'merchant'.
  const columns: DataListColumn<MerchandisingCollectionItem>[] = [
    { key: 'merchant', header: 'Merchant', mobile: 'hidden', cell: merchantOf },
    { key: 'record', header: wordsOf(kind), cell: ({ record_name }) => record_name },
    { key: 'sort', header: 'Sort', mobile: 'hidden', numeric: true, cell: (item) => item.sort_order },
  ]

  return (
    <section className="flex flex-col gap-3 rounded-lg bg-canvas p-3">
      <h4 className="font-semibold text-ink">Items</h4>
      <Form form={form} className="flex-row flex-wrap gap-2">
        <SearchableSelectField
          form={form}
          name="merchantId"
          label="Merchant"
          hideLabel
          className="grow basis-48"
          placeholder="Select merchant…"
          options={merchants}
          onValueChange={() => {
            // A record is searched for within one merchant, so a new merchant must clear it;
            // otherwise submit would pair the new merchant with the old one's record.
            form.setValue('recordId', '')
            // Without this, the former merchant's record would still head the options.
            setPickedOptions([])
          }}
        />
        {kind !== 'merchant' && (
          <SearchableSelectField
            form={form}
            name="recordId"
            label={wordsOf(kind)}
            hideLabel
            className="grow basis-48"
            placeholder={`Select ${kind}…`}
            emptyText={`This merchant has no such ${kind}.`}
            disabled={!merchantId}
            options={options}
            onValueChange={(id) => setPickedOptions(options.filter(({ value }) => value === id))}
            onSearch={setSearchText}
            loading={choices.isFetching}
          />
        )}
        <NumberField
          form={form}
          name="sort"
          label="Sort"
          hideLabel
          placeholder="Sort"
          digits={0}
          className="w-24"
        />
        <Button type="submit" busy={form.isSubmitting}>
          Add item
        </Button>
      </Form>
      <QueryState
        query={query}
        loading={<p className="text-ink-soft">Loading items…</p>}
        errorTitle="Failed to load items"
      >
        {({ items, members }) => (
          <>
            <ResponsiveDataList
              label={`Items of ${collection.name}`}
              items={items}
              columns={columns.filter(({ key }) => key !== 'record' || kind !== 'merchant')}
              rowKey={(item) => item.id}
              primary={merchantOf}
              trailing={(item) => `#${item.sort_order}`}
              actionsHeader="Actions"
              actions={(item) => (
                <IconButton
                  label="Remove item"
                  size="sm"
                  icon={<Trash2 />}
                  busy={remove.pendingInput === item.id}
                  onClick={() => askToRemove(item.id)}
                />
              )}
              empty={
                <p className="p-3 text-ink-soft">{`No items yet. Add merchants${kind === 'merchant' ? '' : ` + ${kind}s`} above.`}</p>
              }
            />
            {members.length > 0 && (
              <p className="text-ink-soft text-xs">{`${members.length} member(s) resolve for the storefront preview.`}</p>
            )}
          </>
        )}
      </QueryState>
      {dialog}
      <Button className="self-end" onClick={onClose}>
        Done
      </Button>
    </section>
  )
}
