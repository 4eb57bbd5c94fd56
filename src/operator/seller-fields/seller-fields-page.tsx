/*
 * Lists the fields that every seller records and lets an operator add one or withdraw one from all
 * sellers. A single query feeds the list, and a withdrawal invalidates that query's key so that
 * the rows are read again. Withdrawing goes through a confirmation first, while adding is left to
 * a dialog that is mounted only while it is open.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { CUSTOM_FIELD_ENTITY_LABELS, CUSTOM_FIELD_TYPE_LABELS } from '@/services/custom-fields'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SellerFieldDialog } from './seller-field-dialog'
import { type SellerFieldSummary, sellerFieldsQuery, withdrawSellerField } from './seller-fields-service'

/**
 * False flags are filtered out before the join, so a required field that is not public reads as
 * its type and “must be filled in”, with no stray separator at the end. The table cell and the
 * list's secondary line share this text.
 */
const describe = ({ field_type, is_required, is_public }: SellerFieldSummary) =>
  [CUSTOM_FIELD_TYPE_LABELS[field_type], is_required && 'must be filled in', is_public && 'shown to shoppers']
    .filter(Boolean)
    .join(' · ')

/**
 * The field column is hidden on mobile, where the list's `primary` and `secondary` props give the
 * same label and description.
 */
const COLUMNS: DataListColumn<SellerFieldSummary>[] = [
  {
    key: 'field',
    header: 'Field',
    mobile: 'hidden',
    cell: (field) => (
      <>
        <p className="font-medium text-ink">{field.field_label}</p>
        <p className="text-xs">{describe(field)}</p>
      </>
    ),
  },
  { key: 'kind', header: 'Recorded on', cell: (field) => CUSTOM_FIELD_ENTITY_LABELS[field.entity_type] },
  { key: 'sellers', header: 'Sellers', numeric: true, cell: (field) => field.sellers },
]

export default function SellerFieldsPage() {
  const query = useQuery(sellerFieldsQuery)
  const { confirm, dialog } = useConfirmDialog()
  const [isAdding, setIsAdding] = useState(false)
  // The input is the row object itself, because each remove button compares `pendingInput` with
  // its own row by identity to decide whether it shows as busy. Passing a copy to `mutate` would
  // break that match.
  const remove = useAppMutation({
    mutationFn: withdrawSellerField,
    invalidates: [sellerFieldsQuery.queryKey],
    errorToast: 'Could not remove the field',
  })
  // Waits for the operator's answer before anything is sent; declining ends here with the field
  // untouched.
  async function askToRemove(field: SellerFieldSummary) {
    const isConfirmed = await confirm({
      title: `Remove “${field.field_label}” from every seller?`,
      message:
        'The field and everything your sellers have recorded in it are removed from the whole marketplace. A seller’s own field of the same name is left alone.',
      confirmLabel: 'Remove from all sellers',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) remove.mutate(field)
  }
  // Shared by the page header and the empty state. Only the header asks for the primary look; the
  // other call leaves `variant` undefined.
  const addButton = (variant?: 'primary') => (
    <Button variant={variant} icon={<Plus />} onClick={() => setIsAdding(true)}>
      Add a field
    </Button>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Seller Fields"
        description="Information every seller on your marketplace records — a case reference, a lead time, a handling code. Sellers fill these in but cannot rename or remove them, and a seller you admit later gets them automatically."
        actions={addButton('primary')}
      />
      <QueryState
        query={query}
        errorTitle="Could not load the fields"
        empty={
          <EmptyState
            icon={<FileText />}
            title="No seller fields yet"
            description="Add one and every seller trading on your marketplace starts recording it."
            action={addButton()}
          />
        }
      >
        {(fields) => (
          <ResponsiveDataList
            label="Seller fields"
            items={fields}
            columns={COLUMNS}
            rowKey={(field) => `${field.entity_type}:${field.field_name}`}
            primary={(field) => field.field_label}
            secondary={describe}
            actionsHeader="Actions"
            actions={(field) => (
              <IconButton
                label={`Remove ${field.field_label}`}
                title="Remove from every seller"
                icon={<Trash2 />}
                busy={remove.pendingInput === field}
                onClick={() => askToRemove(field)}
              />
            )}
          />
        )}
      </QueryState>
      {isAdding && <SellerFieldDialog onClose={() => setIsAdding(false)} />}
      {dialog}
    </div>
  )
}
