/*
 * Lists the invoices that a buyer owes to suppliers, and lets the buyer tell a supplier that one
 * has been paid. No money moves here: the Pay button leads through a confirmation to a mutation
 * that records the buyer's claim, and the invoice stays open until the supplier records the
 * payment. What a row offers depends on whether the invoice is open, belongs to an online order
 * and has been claimed already. Amounts are shown in each invoice's own currency.
 */
import { ReceiptText } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { balanceOf, isOpenInvoice } from '@/services/wholesale/invoice-rules'
import { type B2BPayable, markWholesaleDirectOrderPaid } from '@/services/wholesale/procurement-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { InvoiceNumber } from '@/shared/wholesale/invoice-number'
import { heightFor } from '@/shared/wholesale/page-frame'
import { useMoneyIn } from '@/shared/wholesale/use-money-in'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

/**
 * Expects every payable, settled ones included, since each row decides for itself whether it can
 * be paid. The advice above the list appears only when there is something to pay or look back on.
 */
export function PayableList({ payables }: { payables: B2BPayable[] }) {
  const moneyIn = useMoneyIn()
  const { confirm, dialog } = useConfirmDialog()
  // The input is the order's id, not the invoice's, which is why only invoices with an online
  // order get the Pay button. Invalidating the wholesale key lets the row come back with its claim
  // recorded.
  const claiming = useStoreMutation({
    mutationFn: markWholesaleDirectOrderPaid,
    invalidates: [WHOLESALE_KEY],
    successToast: {
      title: 'Supplier told of your payment',
      description: 'The invoice is settled once they record it.',
    },
    errorToast: failureToast('Could not record payment'),
  })
  // The invoice number is only for the question; the order id is what gets sent. Declining leaves
  // everything as it was.
  async function pay(number: string, orderId: string) {
    const message =
      'This tells the supplier that you have paid. The invoice stays open until they record the payment.'
    if (await confirm({ title: `Mark ${number} as paid?`, message, confirmLabel: 'Mark as paid' }))
      claiming.mutate(orderId)
  }
  // The order of the checks matters. A settled invoice offers nothing, whatever its other fields
  // say. An open one without an order can't be claimed here, so it gets advice instead. Only then
  // does an earlier claim count, which replaces the button so that the same payment isn't
  // announced twice.
  function actionOf(row: B2BPayable) {
    const orderId = row.online_order_id
    if (!isOpenInvoice(row)) return null
    // This check also narrows orderId to a string, which pay needs below.
    if (!orderId)
      return (
        <span className="text-ink-faint text-sm">
          {row.is_quoted
            ? 'Pay the supplier directly if you agreed to its quote'
            : 'Pay the supplier directly'}
        </span>
      )
    if (row.payment_claimed_at) return <span className="text-ink-faint text-sm">Awaiting supplier</span>
    // pendingInput is compared with this row's order, so only the button that was confirmed looks
    // busy, not the whole column.
    return (
      <Button
        size="sm"
        busy={claiming.pendingInput === orderId}
        onClick={() => pay(row.invoice_number, orderId)}
      >
        Pay
      </Button>
    )
  }
  return (
    <>
      {payables.length > 0 && (
        <div className="mb-3 flex flex-col gap-2 text-ink-soft text-sm">
          <p>
            Any store that sells wholesale can list an invoice here, so pay only for what you ordered, and
            only to an account that you know. Report others under Settings, Support.
          </p>
          <p>
            Your own books don’t know these invoices: count the goods in when they arrive, at a cost price
            without the tax that you reclaim, and enter what you pay as an expense in the category “Goods for
            Resale” (that tax in one named “Sales Tax Payable”).
          </p>
        </div>
      )}
      <ResponsiveDataList
        label="Payables"
        items={payables}
        maxHeight={heightFor(payables)}
        rowKey={(row) => row.id}
        primary={InvoiceNumber}
        secondary={(row) => row.supplier_name}
        trailing={(row) => <B2bStatusBadge status={row.status} />}
        columns={[
          {
            key: 'number',
            header: 'Invoice #',
            mobile: 'hidden',
            className: 'font-medium text-ink',
            cell: InvoiceNumber,
          },
          {
            key: 'supplier',
            header: 'Supplier',
            mobile: 'hidden',
            wraps: true,
            cell: (row) => row.supplier_name,
          },
          {
            key: 'status',
            header: 'Status',
            mobile: 'hidden',
            cell: (row) => <B2bStatusBadge status={row.status} />,
          },
          {
            key: 'amount',
            header: 'Amount',
            numeric: true,
            tablet: 'hidden',
            // The tax is a part of the amount, not an addition to it: an amount of 110 with a tax
            // of 10 shows 110, and 10 beneath as included. A tax of null or 0 leaves the second
            // line out.
            cell: (row) => (
              <>
                {moneyIn(row.currency, row.amount)}
                {Boolean(row.tax_amount) && (
                  <p className="text-ink-soft text-xs">
                    Tax (included) {moneyIn(row.currency, row.tax_amount ?? 0)}
                  </p>
                )}
              </>
            ),
          },
          {
            key: 'balance',
            header: 'Balance',
            numeric: true,
            // What is still owed, which can differ from the amount in the column before it.
            cell: (row) => moneyIn(row.currency, balanceOf(row)),
          },
          { key: 'due', header: 'Due', cell: (row) => formatStoreDate(row.due_date) },
        ]}
        actions={actionOf}
        empty={
          <EmptyState
            icon={<ReceiptText />}
            title="No payables"
            description="Invoices you owe suppliers will appear here."
          />
        }
      />
      {dialog}
    </>
  )
}
