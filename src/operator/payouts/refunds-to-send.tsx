/*
 * Lists the refunds that the operator has to send by hand and lets each be noted as sent. One
 * query feeds the section; marking a row asks for confirmation, calls the backend and then
 * invalidates that same query, so the list is read again. Wide screens get an open section and
 * narrow ones a collapsed accordion, both around the same list.
 */
import { useQuery } from '@tanstack/react-query'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { Button } from '@/ui/button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useMediaQuery } from '@/ui/use-media-query'
import { ListSection } from '../list-section'
import { markMarketplaceRefundSent, type RefundToSend, refundsToSendQuery } from './payouts-service'

// The storefront's checkout charges in shillings only.
const amountOf = ({ amount }: RefundToSend) => formatAmount(amount, 'KES')

/** What shoppers are owed, and only the operator can send. Nothing while there are none. */
export function RefundsToSend() {
  const zone = useStoreTimezone()
  const query = useQuery(refundsToSendQuery)
  const isWide = useMediaQuery('(min-width: 768px)')
  const { confirm, dialog } = useConfirmDialog()
  // The mutation takes the whole refund although the backend needs only its id. The error toast
  // gets the same input, so it can still name the order.
  const mark = useAppMutation({
    mutationFn: ({ id }: RefundToSend) => markMarketplaceRefundSent(id),
    invalidates: [refundsToSendQuery.queryKey],
    successToast: 'Refund marked as sent',
    // Where the store has taken it back, its row is gone by then.
    errorToast: (_, { order_number }) => `The refund of ${order_number} was not marked`,
  })
  // Has to stay below the hooks, because an early return above them would change how many run
  // between renders. While loading or after a first failure the data is undefined, so this doesn't
  // match and QueryState takes over.
  if (query.data?.length === 0) return null

  const orderOf = ({ order_number }: RefundToSend) => order_number
  const sinceOf = ({ created_at }: RefundToSend) => formatStoreDate(created_at, zone)
  // Defined inside the component because the date cell depends on the store's time zone. The cell
  // helpers are shared with the mobile parts of the list, which keeps both layouts showing the
  // same text.
  const columns: DataListColumn<RefundToSend>[] = [
    { key: 'order', header: 'Order', mobile: 'hidden', className: 'text-ink', cell: orderOf },
    { key: 'merchant', header: 'Merchant', cell: ({ store_name }) => store_name },
    { key: 'since', header: 'Granted', mobile: 'hidden', tablet: 'hidden', cell: sinceOf },
    {
      key: 'reference',
      header: 'Payment reference',
      className: 'wrap-anywhere whitespace-normal font-mono',
      // An empty reference gets the dash too, not only a missing one.
      cell: ({ reference }) => reference || '—',
    },
    {
      key: 'amount',
      header: 'Amount',
      numeric: true,
      mobile: 'hidden',
      className: 'text-ink',
      cell: amountOf,
    },
  ]

  // Records a refund that was made elsewhere; no money moves from here. That is why the dialog
  // asks about the shopper's money first, and why declining leaves the row untouched.
  async function markSent(refund: RefundToSend) {
    const isSure = await confirm({
      title: `Has the shopper got ${amountOf(refund)} back?`,
      message: `This only notes it. Refund order ${refund.order_number} in Paystack first, unless the shopper’s bank has already taken the money back.`,
      confirmLabel: 'Mark as sent',
    })
    if (isSure) mark.mutate(refund)
  }

  const description =
    "Shoppers are owed these. The platform's Paystack account took the payments, so only you can send them back. Refund the amounts listed here, and not whole payments: one may cover several stores' orders."
  return (
    <QueryState query={query} errorTitle="Failed to load refunds">
      {(refunds) => {
        // The count is read from the waiting field of the first row, not from the number of rows.
        // If the first row says 12, the title says 12 however many rows are listed. The fallback
        // of 0 covers an empty array, which has no first row.
        const title = `Refunds to send (${refunds[0]?.waiting ?? 0})`
        // Built once and placed in either layout. The confirmation dialog belongs to it, so
        // whichever layout shows the buttons also renders their dialog. Only the button whose
        // refund id matches the pending input is shown as busy.
        const list = (
          <>
            <ResponsiveDataList
              label="Refunds to send"
              items={refunds}
              columns={columns}
              rowKey={({ id }) => id}
              primary={orderOf}
              secondary={sinceOf}
              trailing={amountOf}
              actionsHeader="Actions"
              actions={(refund) => (
                <Button size="sm" busy={mark.pendingInput?.id === refund.id} onClick={() => markSent(refund)}>
                  Mark as sent
                </Button>
              )}
            />
            {dialog}
          </>
        )
        // Both branches carry the same title and description, so the instruction to refund only
        // the listed amounts appears on narrow screens too, once the accordion is opened.
        return isWide ? (
          <ListSection title={title} description={description}>
            {list}
          </ListSection>
        ) : (
          // Its cards would push what the page is about far down.
          <Accordion className="rounded-xl border border-line bg-surface px-4">
            <AccordionItem>
              <AccordionTrigger>{title}</AccordionTrigger>
              <AccordionContent>
                <p className="mb-3">{description}</p>
                {list}
              </AccordionContent>
            </AccordionItem>
          </Accordion>
        )
      }}
    </QueryState>
  )
}
