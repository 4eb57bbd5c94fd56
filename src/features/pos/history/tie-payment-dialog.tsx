/*
 * Lists the sales that may belong to one payment and reports the choice to its parent; it saves
 * nothing itself. The payment's id drives the query, a click on a sale passes that sale's id up
 * through onPick, and the button below the list covers payments that no till sale explains. The
 * parent does the saving, feeds its progress back as isSaving, and decides when the dialog goes
 * away.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { saleNumber } from '@/services/sales/sale-number'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { type ListedPayment, salesToTieQuery } from './unclaimed-payments-service'

interface TiePaymentDialogProps {
  payment: ListedPayment
  /**
   * While this is true, the sale buttons and the invoice button are disabled, so a second click
   * can't send a competing choice. Closing isn't blocked by it.
   */
  isSaving: boolean
  /**
   * Gets the sale's full id, not the text that saleNumber makes of it for display. The dialog
   * stays open after the call until the parent stops rendering it.
   */
  onPick: (saleId: string) => void
  /** It has paid something that isn't a sale of the till. */
  onElsewhere: () => void
  onClose: () => void
}

/** Finds the sale that a payment was for, if it was recorded as paid in cash. */
export function TiePaymentDialog({ payment, isSaving, onPick, onElsewhere, onClose }: TiePaymentDialogProps) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  // Without a store id the query holds skipToken and doesn't run. Only the payment's id is sent
  // along with the store's, so which sales fit is decided by the find_sales_to_tie call; the list
  // below shows its rows unfiltered and in the order received.
  const query = useQuery(salesToTieQuery(useStoreId(), payment))
  return (
    <Dialog title={`Which sale was paid with ${formatPrice(payment.amount)}?`} onClose={onClose}>
      <QueryState
        query={query}
        empty={
          <EmptyState
            title="No cash sale of that time fits"
            description="If the sale was never rung up, do that at the till and pick the payment there."
          />
        }
      >
        {(sales) => (
          <>
            <p className="mb-3 text-ink-soft text-sm">
              These sales were recorded as paid in cash. The one that you choose is then paid by this payment
              instead, also in the books. If it came to more, the rest stays cash.
            </p>
            <ul className="flex flex-col gap-1.5">
              {sales.map((sale) => (
                <li key={sale.id}>
                  <Button
                    size="lg"
                    className="w-full justify-between text-sm tabular-nums"
                    disabled={isSaving}
                    onClick={() => onPick(sale.id)}
                  >
                    <span className="truncate">
                      {[
                        formatStoreDateTime(sale.created_at, timeZone),
                        saleNumber(sale.id),
                        sale.processed_by_name,
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </span>
                    <span>{formatPrice(sale.cash)}</span>
                  </Button>
                </li>
              ))}
            </ul>
          </>
        )}
      </QueryState>
      <Button className="mt-3 w-full" disabled={isSaving} onClick={onElsewhere}>
        It paid an invoice or online order
      </Button>
      <p className="mt-1.5 text-ink-soft text-sm">
        That only takes it off this list: record the payment on the invoice or order, too.
      </p>
    </Dialog>
  )
}
