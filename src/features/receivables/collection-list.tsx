/*
 * Lists collections with their balance, due date and status, and gives each row its action buttons
 * if the user may change them. The handlers and the ids of requests under way come from the
 * actions object, so the list keeps no state. Columns hidden on tablets have their key facts
 * repeated inside the columns that remain.
 */
import { Banknote, FileText, FileX, Pencil, Trash2 } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import type { Collection } from '@/services/receivables/receivables-service'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ON_TABLETS } from '@/ui/on-tablets'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { CollectionStatusBadge } from './collection-status-badge'
import type { CollectionActions } from './use-collection-actions'

/**
 * Only a null or undefined name is replaced. The same function feeds the table cell and the row's
 * primary text, which keeps the two alike.
 */
const customerOf = (row: Collection) => row.customer_name ?? 'N/A'
const statusOf = (row: Collection) => <CollectionStatusBadge status={row.status} />

export function CollectionList({
  collections,
  actions,
}: {
  collections: Collection[]
  actions: CollectionActions
}) {
  const { formatPrice } = useCurrency()
  // Built during rendering because the money cells need the formatter from the hook above.
  const columns: DataListColumn<Collection>[] = [
    {
      key: 'customer',
      header: 'Customer',
      mobile: 'hidden',
      cell: (row) => (
        <div className="max-w-52">
          <p className="truncate font-medium text-ink">{customerOf(row)}</p>
          <p className="truncate text-ink-faint text-xs">{row.description}</p>
        </div>
      ),
    },
    {
      key: 'amount',
      header: 'Amount',
      numeric: true,
      tablet: 'hidden',
      cell: (row) => formatPrice(row.amount),
    },
    {
      key: 'balance',
      header: 'Balance',
      numeric: true,
      // The lines below the balance appear only once something is paid. For 50 paid of 200, the
      // balance comes with `25% paid`, and the tablet line adds the full amount, since the amount
      // column is hidden there.
      cell: ({ balance, amount, amount_paid }) => (
        <>
          <p className="font-medium text-ink">{formatPrice(balance)}</p>
          {amount_paid > 0 && (
            <>
              <p className="text-ink-faint text-xs group-data-sparse/list:hidden">
                {`${Math.round((amount_paid / amount) * 100)}% paid`}
              </p>
              <p className={cn(ON_TABLETS, 'text-ink-faint text-xs')}>{`of ${formatPrice(amount)}`}</p>
            </>
          )}
        </>
      ),
    },
    {
      key: 'due',
      header: 'Due Date',
      className: 'whitespace-nowrap text-ink-soft',
      // The badge is repeated under the date because the status column is hidden on tablets.
      cell: (row) => (
        <>
          {formatStoreDate(row.due_date)}
          <div className={ON_TABLETS}>{statusOf(row)}</div>
        </>
      ),
    },
    { key: 'status', header: 'Status', mobile: 'hidden', tablet: 'hidden', cell: statusOf },
    {
      key: 'reference',
      header: 'Reference',
      tablet: 'hidden',
      className: 'whitespace-nowrap text-ink-soft',
      // Unlike the customer's name, an empty reference also becomes `N/A`, because `||` replaces
      // any falsy value.
      cell: (row) => row.reference_number || 'N/A',
    },
  ]
  return (
    <ResponsiveDataList
      label="Collections"
      items={collections}
      columns={columns}
      rowKey={(row) => row.id}
      primary={customerOf}
      secondary={(row) => row.description}
      trailing={statusOf}
      actionsHeader="Actions"
      actions={actions.mayChange ? (row) => <RowActions row={row} actions={actions} /> : undefined}
    />
  )
}

/**
 * Recording a payment and writing off are offered only while a balance is open. For a written-off
 * collection those buttons and editing stay visible but disabled, and their labels give the
 * reason; the invoice and delete buttons still work. Each busy mark compares the running request's
 * id with the row's, so only the row concerned shows it.
 */
function RowActions({ row, actions }: { row: Collection; actions: CollectionActions }) {
  const isWrittenOff = row.status === 'written_off'
  return (
    <>
      {row.balance > 0 && (
        <>
          <IconButton
            size="sm"
            icon={<Banknote />}
            label={isWrittenOff ? 'Cannot record payment for written-off collection' : 'Record Payment'}
            disabled={isWrittenOff}
            onClick={() => actions.recordPayment(row)}
          />
          <IconButton
            size="sm"
            icon={<FileX />}
            label={isWrittenOff ? 'Collection already written off' : 'Write-off as Bad Debt'}
            disabled={isWrittenOff}
            busy={actions.writingOffId === row.id}
            onClick={() => actions.writeOff(row)}
          />
        </>
      )}
      <IconButton
        size="sm"
        icon={<FileText />}
        label="Generate Invoice"
        onClick={() => actions.generateInvoice(row)}
      />
      <IconButton
        size="sm"
        icon={<Pencil />}
        label={isWrittenOff ? 'Cannot edit written-off collection' : 'Edit Collection'}
        disabled={isWrittenOff}
        busy={actions.openingId === row.id}
        onClick={() => actions.edit(row)}
      />
      <IconButton
        size="sm"
        icon={<Trash2 />}
        label="Delete Collection"
        busy={actions.deletingId === row.id}
        onClick={() => actions.remove(row)}
      />
    </>
  )
}
