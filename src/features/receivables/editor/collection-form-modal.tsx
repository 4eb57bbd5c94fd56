/*
 * Shows the dialog that creates or edits a collection, which counts as an invoice as soon as it
 * has lines. The stored record becomes form values, the schema checks them and turns them into a
 * draft, and the mutation saves that draft. The customer picker, the lines and the type picker all
 * write into the same form object, so their changes are checked and sent together.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { collectionTypesQuery } from '@/services/receivables/collection-types'
import {
  type CollectionDraft,
  type CollectionWithItems,
  getCollectionWithItems,
  saveCollection,
} from '@/services/receivables/receivables-service'
import { getStoreDay } from '@/services/reports/report-periods'
import { DateField, MoneyField, SearchableSelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { refusalToast } from '../refusal-toast'
import { type CollectionForm, collectionSchema, toDraft, toFormValues } from './collection-form'
import { CollectionTypeFormModal } from './collection-type-form-modal'
import { CustomerPicker } from './customer-picker'
import { InvoiceLines } from './invoice-lines'

interface Props {
  /** The one to edit; a new one without it. */
  collection?: CollectionWithItems
  /**
   * Passed both to the dialog and to the mutation.
   */
  onClose: () => void
}

export function CollectionFormModal({ collection, onClose }: Props) {
  // Kept in state, so a second attempt after a failed save sends the same id instead of a fresh
  // one at each render.
  const [id] = useState(() => collection?.id ?? newId())
  // The day in the store's time zone, not the browser's. It fills an empty issue date and decides
  // whether a date is still to come.
  const today = getStoreDay(useStoreTimezone())
  const save = useStoreMutation({
    mutationFn: async (storeId, draft: Omit<CollectionDraft, 'id'>) => {
      // Sends a stored collection through the same two conversions as the form's values. Without
      // them untouched fields would look edited: a missing tax rate, for one, is worked out from
      // the amounts on the way into the form and would differ from the stored null.
      const draftOf = (stored: CollectionWithItems) => toDraft(toFormValues(today, stored))
      // An edit is compared with the collection as it was opened, and the present one can be
      // fetched for the merge. A new collection has nothing to compare, so its whole draft goes
      // out.
      const changes = collection
        ? await mergedEdits(
            draft,
            draftOf(collection),
            async () => draftOf(await getCollectionWithItems(storeId, id)),
            ['items', 'tax_rate'],
          )
        : draft
      // The id comes last, so nothing in the changes can replace it.
      return saveCollection(storeId, { ...changes, id })
    },
    invalidates: [['collections'], ['invoice-settings']],
    errorToast: refusalToast(`Failed to ${collection ? 'update' : 'add'} collection. Please try again.`),
    onClose,
  })
  const form = useZodForm({
    schema: collectionSchema,
    defaultValues: toFormValues(today, collection),
    onSubmit: save.mutateAsync,
  })
  // Watched, so the first line added or the last one removed switches the form at once: an invoice
  // has no amount field and may leave its description blank.
  const isInvoice = form.watch('lines').length > 0
  // A collection with a sale behind it can't be submitted, and its lines are disabled.
  const isLocked = Boolean(collection?.sale_id)

  // The issue date is compared with today as text, which is right for year-month-day strings:
  // "2030-01-01" sorts after "2029-12-01". Without lines, errors on the amount appear at its
  // field; with lines that field is gone, and InvoiceLines shows them under the total.
  return (
    <FormDialog
      form={form}
      size="xl"
      title={collection ? 'Edit Invoice' : 'New Invoice / Collection'}
      submitLabel={collection ? 'Update' : isInvoice ? 'Create Invoice' : 'Add Collection'}
      submitDisabled={isLocked}
      onClose={onClose}
    >
      {isLocked && <Notice>This invoice was paid as a sale and can no longer be changed.</Notice>}
      <CustomerPicker form={form} collection={collection} />
      <InvoiceLines form={form} collection={collection} locked={isLocked} />
      {!isInvoice && (
        <MoneyField
          form={form}
          required
          name="amount"
          label="Amount"
          placeholder="Enter amount due"
          hint={
            !collection &&
            'The books count it as a sale of its issue date, without tax, and no goods leave the stock: for goods, or with tax, add rows above, unless the goods left before you counted your stock into this program. A deposit or instalment for work gets an invoice of its own: lower the price on the next one until its total is what is still owed. For goods, leave the prices, or a return gives too little back: “Record Payment” says how to enter a part. If that sale is in earlier books already, debit Sales Revenue and credit Owners Capital with it by a journal entry of that date.'
          }
        />
      )}
      <TextField
        form={form}
        required={!isInvoice}
        name="description"
        label={isInvoice ? 'Description (optional)' : 'Description'}
        placeholder={isInvoice ? 'e.g. Custom order for the spring fair' : 'Enter description'}
        hint={
          isInvoice &&
          'For your own list. What the customer should read, such as the address of a job, goes into a custom row at 0.'
        }
      />
      <TypePicker form={form} />
      <div className="grid gap-4 sm:grid-cols-3">
        <DateField
          form={form}
          name="issue_date"
          label="Issue Date"
          hint={
            form.watch('issue_date') > today &&
            `This day is still to come${isInvoice ? '.' : ': statements leave the sale out until then.'}`
          }
        />
        <DateField form={form} required name="due_date" label="Due Date" />
        <TextField
          form={form}
          name="reference_number"
          label="Reference Number"
          placeholder="Auto-generated if left blank"
          hint={
            isInvoice &&
            'The invoice’s own number. A purchase order number goes into a custom row at 0: notes are printed on the payment’s receipt only.'
          }
        />
      </div>
      <TextareaField
        form={form}
        name="notes"
        label="Notes"
        rows={2}
        placeholder="Additional notes (optional)"
      />
    </FormDialog>
  )
}

/**
 * Lets the user choose a type or add one without leaving the form. The small dialog is mounted
 * only while open, so each opening starts with empty fields and an id of its own. A saved type is
 * selected at once and marked dirty, because setting a value from code doesn't do that by itself.
 */
function TypePicker({ form }: { form: CollectionForm }) {
  const types = useQuery(collectionTypesQuery(useStoreId()))
  const [isAdding, setIsAdding] = useState(false)
  return (
    <div className="flex items-end gap-2">
      <SearchableSelectField
        form={form}
        name="collection_type_id"
        label="Collection Type (optional)"
        className="min-w-0 flex-1"
        options={(types.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
        loading={types.isLoading}
        allowClear
        placeholder="Select a type (optional)"
        searchPlaceholder="Search types…"
        emptyText={types.isLoadingError ? 'Failed to load types' : 'No matching type'}
      />
      <Button aria-label="Add collection type" icon={<Plus />} onClick={() => setIsAdding(true)}>
        Add
      </Button>
      {isAdding && (
        <CollectionTypeFormModal
          onSaved={({ id }) => form.setValue('collection_type_id', id, { shouldDirty: true })}
          onClose={() => setIsAdding(false)}
        />
      )}
    </div>
  )
}
