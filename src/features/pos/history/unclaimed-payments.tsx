/*
 * Lists payments page by page, either those without a sale or those settled by hand, and lets
 * permitted staff change where a payment belongs. The list state supplies the filter and page to
 * the query, and the same filter decides the columns, the texts and the row actions. Each action
 * ends in one shared mutation that differs only in its outcome: giving back and untying ask for
 * confirmation first, while tying goes through a dialog. A success invalidates the payments and
 * the sales history, so that rows can move between the two lists.
 */
import { Link2, Undo2, Unlink2, Wallet } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { methodOf } from '@/services/checkout/tenders'
import { saleNumber } from '@/services/sales/sale-number'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { Select } from '@/ui/select'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { TiePaymentDialog } from './tie-payment-dialog'
import {
  type ListedPayment,
  type PaymentFilter,
  paymentsQuery,
  resolvePayment,
} from './unclaimed-payments-service'

/**
 * The select works with strings, while the filter holds a boolean: 'settled' stands for isSettled
 * true, and the other value for false.
 */
const LISTS = [
  { value: 'unclaimed', label: 'Without a sale' },
  { value: 'settled', label: 'Settled by hand' },
]

/**
 * The filter that the page starts with. As a constant outside the component, it stays the same
 * object across renders.
 */
const OPEN: PaymentFilter = { isSettled: false }

/**
 * Labels for outcomes that leave a payment without a till sale, used in the settled list and in
 * the success toast. 'tied' has no entry on purpose of the lookup in outcomeText, which then falls
 * back to the sale's number. 'invoice' can be shown, but it isn't an outcome that resolvePayment
 * accepts.
 */
const WITHOUT_SALE: Record<string, string> = {
  returned: 'Given back',
  invoice: 'Paid an invoice',
  elsewhere: 'Paid an invoice or order',
}

/**
 * Joins what became of the payment with who settled it. Outcome 'returned' settled by Ann gives
 * "Given back · Ann"; a tied payment that was picked at the till, with settled_by null, gives the
 * sale's number and "picked at the till by a deleted user". If it wasn't picked and settled_by is
 * null, the filter drops the second part along with its dot.
 */
function outcomeText({ outcome, sale_id, settled_by, is_picked }: ListedPayment): string {
  const paymentText = WITHOUT_SALE[outcome ?? ''] ?? `Sale ${sale_id ? saleNumber(sale_id) : ''}`
  const settledText = is_picked ? `picked at the till by ${settled_by ?? 'a deleted user'}` : settled_by
  return [paymentText, settledText].filter(Boolean).join(' · ')
}

/** Money that customers have paid and no sale has: staff find its sale or give it back. */
export function UnclaimedPayments() {
  const { formatPrice, currencyCode } = useCurrency()
  const timeZone = useStoreTimezone()
  const storeId = useStoreId()
  // Staff without this permission still see both lists, but get no action buttons and a text that
  // sends them to a manager.
  const maySettle = usePermissions().mayDo('settle_payments')
  const { confirm, dialog } = useConfirmDialog()
  // The payment whose sale is being looked for. It is also the dialog's open state: null means
  // closed.
  const [tying, setTying] = useState<ListedPayment | null>(null)
  const list = useListState({ filters: OPEN, pageSize: 25 })
  const { isSettled } = list.filters
  // The request, with its filter and range, is part of the query key, so the two lists and their
  // pages are cached apart.
  const query = usePagedQuery(list, (request) => paymentsQuery(storeId, request))
  // Shared by all actions, so its isPending disables the buttons of every row while one change is
  // being saved. The sales history is invalidated too, because tying or untying also changes how a
  // sale counts as paid.
  const resolution = useStoreMutation({
    mutationFn: resolvePayment,
    invalidates: [['unclaimed-payments'], ['sales-history']],
    // 'tied' has to be tested before the lookup, since WITHOUT_SALE has no label for it. A null
    // outcome is the undo and gets the last text.
    successToast: (_, { outcome }) =>
      outcome === 'tied'
        ? 'The sale has its payment'
        : outcome
          ? `Marked: ${WITHOUT_SALE[outcome]}`
          : 'Listed as unclaimed again',
    errorToast: (error) => ({ title: 'The payment was not changed', description: error.message }),
  })

  const source = ({ provider, reference }: ListedPayment) =>
    `${paymentMethodLabel(methodOf(provider))} · ${reference}`
  const came = (payment: ListedPayment) => formatStoreDateTime(payment.received_at, timeZone)
  // Adds the charged sum in brackets only if it is known and in another currency than the store's.
  // In a EUR store, a payment charged as 20 USD shows its EUR amount followed by the 20 USD; one
  // charged in EUR shows a single amount.
  const amount = ({ amount, charged, currency }: ListedPayment) =>
    charged === null || currency === currencyCode
      ? formatPrice(amount)
      : `${formatPrice(amount)} (${formatAmount(charged, currency)})`
  // The columns hidden on mobile are those whose contents are also passed to the list as primary,
  // secondary and trailing, so a new column needs 'hidden' only if it is repeated there. The
  // outcome column exists just for settled payments, since open ones have nothing to tell.
  const columns: DataListColumn<ListedPayment>[] = [
    { key: 'came', header: 'Received', cell: came, mobile: 'hidden' },
    {
      key: 'source',
      header: 'Payment',
      cell: source,
      className: 'wrap-anywhere whitespace-normal text-ink',
      mobile: 'hidden',
    },
    { key: 'sender', header: 'Sender', cell: ({ sender }) => sender || '—' },
    ...(isSettled ? [{ key: 'outcome', header: 'Settled', cell: outcomeText }] : []),
    {
      key: 'amount',
      header: 'Amount',
      cell: amount,
      numeric: true,
      className: 'font-medium text-ink',
      mobile: 'hidden',
    },
  ]

  // Records the outcome 'returned' and moves no money, which is why the dialog names the provider
  // and the reference to refund there first. Declining leaves the payment as it was.
  async function giveBack(payment: ListedPayment) {
    const provider = paymentMethodLabel(methodOf(payment.provider))
    const isSure = await confirm({
      title: `Has the customer got ${amount(payment)} back?`,
      message: `This only notes it. Send the money back in ${provider} first; the payment is ${payment.reference} there. If you gave cash instead, add a journal entry under Accounting that debits Bank and credits Cash with it.`,
      confirmLabel: 'Mark as given back',
    })
    if (isSure) resolution.mutate({ payment, outcome: 'returned' })
  }

  // For payments tied to a sale. The null outcome makes resolvePayment leave out both the outcome
  // and the sale, which lists the payment as unclaimed again.
  async function untie(payment: ListedPayment) {
    const isSure = await confirm({
      title: `Take ${formatPrice(payment.amount)} off this sale?`,
      message:
        'The payment is listed as unclaimed again, and the sale counts as paid in cash: its amount should be in the drawer.',
      confirmLabel: 'Take it off',
    })
    if (isSure) resolution.mutate({ payment, outcome: null })
  }

  // Settled rows get one undo button, except those with outcome 'invoice', which get none. If the
  // row has a sale, the undo goes through untie and its warning about the drawer; 'returned' and
  // 'elsewhere' are undone at once, as no sale is affected. Open rows can be tied or marked as
  // given back.
  const actions = (payment: ListedPayment) =>
    isSettled ? (
      payment.outcome !== 'invoice' && (
        <Button
          size="sm"
          icon={payment.sale_id ? <Unlink2 /> : <Undo2 />}
          disabled={resolution.isPending}
          onClick={() => (payment.sale_id ? untie(payment) : resolution.mutate({ payment, outcome: null }))}
        >
          {payment.sale_id ? 'Wrong sale' : payment.outcome === 'returned' ? 'Not given back' : 'List again'}
        </Button>
      )
    ) : (
      <>
        <Button size="sm" icon={<Link2 />} disabled={resolution.isPending} onClick={() => setTying(payment)}>
          Find its sale
        </Button>
        <Button size="sm" icon={<Undo2 />} disabled={resolution.isPending} onClick={() => giveBack(payment)}>
          Given back
        </Button>
      </>
    )

  // The tie dialog is closed in the onSuccess of each mutate call, not on the click. A failed save
  // therefore leaves it open with the same payment, ready for another try.
  return (
    <>
      <div ref={list.topRef}>
        <Select
          aria-label="Payments"
          className="sm:w-48"
          options={LISTS}
          value={isSettled ? 'settled' : 'unclaimed'}
          onValueChange={(value) => list.setFilters({ isSettled: value === 'settled' })}
        />
      </div>
      <QueryState
        query={query}
        empty={
          <EmptyState
            icon={<Wallet />}
            title={isSettled ? 'Nothing was settled by hand' : 'Every payment has its sale'}
            description={
              isSettled
                ? 'Payments that staff tie to a sale, pick at the till or give back are listed here, with their names.'
                : 'A payment that comes after its sale was given up is listed here.'
            }
          />
        }
      >
        {({ rows, count }) => (
          <>
            {!isSettled && (
              <p className="max-w-3xl text-ink-soft text-sm">
                These customers have paid, but no sale has their money. If the goods were never rung up, do
                that at the till and pick the payment there.{' '}
                {maySettle
                  ? 'If the sale was recorded as cash, or it was an invoice or online order, press “Find its sale”. Otherwise give the money back.'
                  : 'Otherwise ask a manager to find the sale or give the money back.'}
              </p>
            )}
            <ResponsiveDataList
              label="Payments"
              items={rows}
              rowKey={({ id }) => id}
              columns={columns}
              primary={source}
              secondary={came}
              trailing={amount}
              actionsHeader="Actions"
              actions={maySettle ? actions : undefined}
            />
            <PaginationFooter label="payments" {...list.pagination(count)} />
          </>
        )}
      </QueryState>
      {tying && (
        <TiePaymentDialog
          payment={tying}
          isSaving={resolution.isPending}
          onPick={(saleId) =>
            resolution.mutate(
              { payment: tying, outcome: 'tied', saleId },
              { onSuccess: () => setTying(null) },
            )
          }
          onElsewhere={() =>
            resolution.mutate({ payment: tying, outcome: 'elsewhere' }, { onSuccess: () => setTying(null) })
          }
          onClose={() => setTying(null)}
        />
      )}
      {dialog}
    </>
  )
}
