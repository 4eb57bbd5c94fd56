/*
 * Shows one page of returns as a responsive list, with the row actions that fit the status of each
 * return. A pending return can be approved, or deleted after a confirmation; an approved one can
 * be processed; the details open for both and by a click on the row. The list holds no data of its
 * own: rows come from the parent, and the hooks for actions and processing run the changes and
 * tell which row is busy. Both dialogs are rendered once, after the list, and are opened through
 * the functions that belong to them.
 */
import { Check, Eye, HandCoins, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { RefundToSendBadge } from '@/shared/refunds/refund-to-send-badge'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ON_TABLETS } from '@/ui/on-tablets'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useMediaQuery } from '@/ui/use-media-query'
import { ChannelBadge, ReturnStatusBadge, ReturnTypeBadge } from './return-badges'
import { defaultProcessType, isUnnamedCredit, reasonLabel } from './return-rules'
import type { ReturnSummary } from './returns-service'
import { useReturnActions } from './use-return-actions'
import { useReturnProcessing } from './use-return-processing'

interface RowActionProps {
  label: string
  /**
   * Used on narrow screens, where the text itself is the button. Without it the full label is
   * shown.
   */
  shortLabel?: string
  icon: ReactNode
  busy?: boolean
  onClick: () => void
}

/**
 * Draws an icon button from 768 pixels up and a text button below that. The remaining props are
 * spread onto whichever is drawn, which is also how an extra attribute such as `data-deliberate`
 * reaches the button without being listed in the props.
 */
function RowAction({ label, shortLabel = label, ...button }: RowActionProps) {
  return useMediaQuery('(min-width: 768px)') ? (
    <IconButton size="sm" label={label} {...button} />
  ) : (
    <Button size="sm" variant="ghost" {...button}>
      {shortLabel}
    </Button>
  )
}

interface ReturnsListProps {
  returns: ReturnSummary[]
  onViewDetails: (id: string) => void
}

export function ReturnsList({ returns, onViewDetails }: ReturnsListProps) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const { approve, remove } = useReturnActions()
  // Called with the id of a return and whether something is left to do on it. The details open if
  // so; otherwise the user stays on the list.
  const processing = useReturnProcessing((id, hasMore) => hasMore && onViewDetails(id))
  // `confirm` can only be answered while `dialog` is rendered, so the two belong together.
  const { confirm, dialog } = useConfirmDialog()

  // Formatted in the time zone of the store, so that staff elsewhere read the same day.
  const dateOf = (row: ReturnSummary) => formatStoreDate(row.return_date, timeZone)

  /** A customer who declines store credit waits for the money. */
  const statusOf = ({ status, credit_offer_status, has_unsent_refund }: ReturnSummary) => (
    <>
      <ReturnStatusBadge status={status} />
      {status === 'approved' && credit_offer_status === 'refund_requested' && (
        <Badge tone="warning">Refund requested</Badge>
      )}
      {has_unsent_refund && <RefundToSendBadge />}
    </>
  )

  // Waits for the answer before it deletes, so Cancel leaves the return untouched. The message
  // appears for online returns only. For an in-store return the expression is `false`, and the
  // question stands without an explanation.
  const askToDelete = async (id: string, channel: ReturnSummary['channel']) => {
    const isConfirmed = await confirm({
      title: 'Delete this pending return?',
      message:
        channel === 'online' &&
        'The customer asked for it, and gets no answer. To decline it, press Cancel and reject its items under View Details.',
      confirmLabel: 'Delete',
      tone: 'danger',
      undo: null,
    })
    // Not awaited: the delete reports its progress through `remove.pendingInput`, which marks the
    // row as busy.
    if (isConfirmed) remove.mutate(id)
  }

  return (
    <>
      <ResponsiveDataList
        label="Returns"
        items={returns}
        rowKey={(row) => row.id}
        onRowClick={(row) => onViewDetails(row.id)}
        primary={(row) => row.return_number}
        secondary={(row) => reasonLabel(row.reason_code)}
        trailing={(row) => <span className="flex flex-col items-end gap-1">{statusOf(row)}</span>}
        columns={[
          {
            key: 'number',
            header: 'Return / Reason',
            mobile: 'hidden',
            // The Date column is hidden on tablets, so this cell carries the date as a third line
            // there, governed by the ON_TABLETS classes.
            cell: (row) => (
              <>
                <p className="font-medium text-ink">{row.return_number}</p>
                <p className="text-ink-faint text-xs">{reasonLabel(row.reason_code)}</p>
                <p className={cn(ON_TABLETS, 'text-ink-soft text-xs')}>{dateOf(row)}</p>
              </>
            ),
          },
          { key: 'customer', header: 'Customer', cell: (row) => row.customer_name ?? 'Walk-in Customer' },
          { key: 'channel', header: 'Channel', cell: (row) => <ChannelBadge channel={row.channel} /> },
          {
            key: 'amount',
            header: 'Amount & Status',
            mobileLabel: 'Amount',
            numeric: true,
            // The cash line needs an amount above 0: null and 0 both leave it out. With 80 paid by
            // "Harbour" it reads as the price followed by "in cash by Harbour", and without a name
            // it ends after "in cash". The status sits in this cell from medium width up, because
            // narrow screens already show it as the trailing part of the row.
            cell: (row) => (
              <>
                <p className="font-medium text-ink">{formatPrice(row.total_return_amount)}</p>
                {row.cash_refund !== null && row.cash_refund > 0 && (
                  <p className="ml-auto max-w-36 whitespace-normal wrap-anywhere text-ink-soft text-xs">
                    {`${formatPrice(row.cash_refund)} in cash${row.cash_paid_by ? ` by ${row.cash_paid_by}` : ''}`}
                  </p>
                )}
                <span className="flex flex-col items-end gap-1 max-md:hidden">{statusOf(row)}</span>
              </>
            ),
          },
          { key: 'type', header: 'Type', cell: (row) => <ReturnTypeBadge type={row.return_type} /> },
          { key: 'date', header: 'Date', tablet: 'hidden', cell: dateOf },
        ]}
        actionsHeader="Actions"
        actions={({ id, status, ...row }) => (
          <>
            {status === 'pending' && (
              <>
                <RowAction
                  data-deliberate
                  label="Approve"
                  icon={<Check />}
                  busy={approve.pendingInput === id}
                  onClick={() => approve.mutate(id)}
                />
                <RowAction
                  label="Delete"
                  icon={<Trash2 />}
                  busy={remove.pendingInput === id}
                  onClick={() => askToDelete(id, row.channel)}
                />
              </>
            )}
            {status === 'approved' && (
              <RowAction
                label="Process Return"
                shortLabel="Process"
                icon={<HandCoins />}
                busy={processing.busyId === id}
                onClick={() =>
                  processing.ask({
                    id,
                    type: defaultProcessType(row),
                    isExchange: row.return_type === 'exchange' && !row.credit_offer_status,
                    isUnnamedCredit: isUnnamedCredit(row),
                  })
                }
              />
            )}
            <RowAction
              label="View Details"
              shortLabel="View"
              icon={<Eye />}
              onClick={() => onViewDetails(id)}
            />
          </>
        )}
      />
      {dialog}
      {processing.dialog}
    </>
  )
}
