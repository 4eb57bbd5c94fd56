/*
 * Renders the customers it is given as a responsive list with a status switch and buttons for each
 * row. Changes go through the actions of the page, while a statement is opened by setting the
 * linked id. Rows with deleted_at can only be restored. Columns drop out on narrower screens, and
 * some of what they hold is then supplied by other parts of the row.
 */
import { FileText, Pencil, Trash2 } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import type { CustomerWithRfm } from '@/services/customers/customer-rfm'
import { StatusSwitch } from '@/shared/customers/status-switch'
import { RestoreButton } from '@/shared/deleted/recently-deleted'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useMediaQuery } from '@/ui/use-media-query'
import { SegmentBadge } from '../badges'
import type { CustomerActions } from './use-customer-actions'
import { useLinkedCustomer } from './use-linked-customer'

const DETAIL = 'truncate font-normal text-ink-faint text-xs'

/**
 * The score is checked on its own, so a segment without one still gets its badge. Recency 5,
 * frequency 3 and monetary 4 read as R:5 F:3 M:4.
 */
function Segment({ customer: { rfm_segment: segment, rfm_score: score } }: { customer: CustomerWithRfm }) {
  if (!segment) return 'No data'
  return (
    <>
      <SegmentBadge segment={segment} />
      {score && <p className={DETAIL}>{`R:${score.recency} F:${score.frequency} M:${score.monetary}`}</p>}
    </>
  )
}

export function CustomerTable({
  customers,
  actions,
}: {
  customers: CustomerWithRfm[]
  actions: CustomerActions
}) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  // Chooses only between icon buttons and buttons with text; the columns adapt through their own
  // settings.
  const isWide = useMediaQuery('(min-width: 768px)')
  // Only the setter is needed, since LinkedStatement reads the id and shows the dialog.
  const [, openStatement] = useLinkedCustomer()

  // Serves as the cell of the status column and as the trailing part of the row, so both switch in
  // the same way. A missing status is shown as inactive. Those who may not change customers see
  // the switch disabled.
  const status = (customer: CustomerWithRfm) => (
    <StatusSwitch
      status={customer.status ?? 'inactive'}
      tone={customer.status === 'active' ? 'success' : 'neutral'}
      of={customer.name}
      disabled={!actions.mayChange}
      onSwitch={() => actions.switchStatus(customer)}
    />
  )
  // The customer and status columns are hidden on mobile because primary, secondary and trailing
  // below give the same content.
  const columns: DataListColumn<CustomerWithRfm>[] = [
    {
      key: 'customer',
      header: 'Customer',
      mobile: 'hidden',
      className: 'font-medium text-ink',
      cell: ({ name, address }) => (
        <div className="max-w-44">
          <p className="truncate">{name}</p>
          <p className={DETAIL}>{address || 'No address'}</p>
        </div>
      ),
    },
    {
      key: 'contact',
      header: 'Contact',
      // The title holds the full email, which truncation may cut off in the cell.
      cell: ({ phone, email }) => (
        <div className="md:max-w-36">
          <p className="truncate">{phone || 'No phone'}</p>
          <p className={DETAIL} title={email ?? undefined}>
            {email}
          </p>
        </div>
      ),
    },
    {
      key: 'segment',
      header: 'RFM Segment',
      tablet: 'hidden',
      cell: (customer) => <Segment customer={customer} />,
    },
    {
      key: 'orders',
      header: 'Orders',
      numeric: true,
      mobile: 'hidden',
      tablet: 'hidden',
      cell: (row) => row.total_purchases,
    },
    {
      key: 'spent',
      header: 'Total Spent',
      numeric: true,
      className: 'whitespace-nowrap text-ink',
      // The order count makes up for the hidden orders column. It leaves at medium width, but
      // comes back there when the list is marked as sparse.
      cell: (row) => (
        <>
          {formatPrice(row.total_spent)}
          <p className={cn(DETAIL, 'md:hidden md:group-data-sparse/list:block')}>
            {formatCount(row.total_purchases, 'order')}
          </p>
        </>
      ),
    },
    {
      key: 'last',
      header: 'Last Purchase',
      mobileLabel: 'Last:',
      tablet: 'hidden',
      className: 'whitespace-nowrap text-ink-soft',
      cell: ({ last_purchase: last }) => (last ? formatStoreDate(last, timeZone) : 'Never'),
    },
    { key: 'status', header: 'Status', mobile: 'hidden', cell: status },
  ]

  const rowActions = (customer: CustomerWithRfm) => {
    // Returns early, so a deleted customer is offered neither editing nor a second deletion. Only
    // the row whose id is being restored is busy.
    if (customer.deleted_at) {
      return (
        <RestoreButton
          deletedAt={customer.deleted_at}
          busy={actions.restoringId === customer.id}
          onRestore={() => actions.restore(customer.id)}
        />
      )
    }
    // One set of props serves both kinds of button. The const assertion keeps size and variant as
    // literal types instead of widening them to string.
    const edit = {
      size: 'sm',
      variant: 'ghost',
      icon: <Pencil />,
      onClick: () => actions.edit(customer),
    } as const
    // The icon and the handler must follow the spread, or those of edit would win and the delete
    // button would open the editor.
    const remove = { ...edit, icon: <Trash2 />, onClick: () => actions.remove(customer) }
    return (
      <>
        {actions.mayChange &&
          (isWide ? <IconButton {...edit} label="Edit customer" /> : <Button {...edit}>Edit</Button>)}
        {actions.mayChange &&
          (isWide ? <IconButton {...remove} label="Delete customer" /> : <Button {...remove}>Delete</Button>)}
        <IconButton
          size="sm"
          label="View statement"
          icon={<FileText />}
          onClick={() => openStatement(customer.id)}
        />
      </>
    )
  }

  return (
    <ResponsiveDataList
      label="Customers"
      items={customers}
      columns={columns}
      rowKey={({ id }) => id}
      primary={({ name }) => name}
      secondary={({ address }) => address || 'No address'}
      trailing={status}
      actionsHeader="Actions"
      actions={rowActions}
    />
  )
}
