/*
 * Gives each invoice row its void, refund and payment buttons, and gives the page one shared set
 * of dialogs for all rows. Voiding asks first and then runs a mutation. A refund first loads the
 * receipts and the amount due, and that result opens its dialog. A payment only needs the chosen
 * invoice in state. The caller has to render both parts, because the buttons open nothing unless
 * the dialogs are mounted.
 */
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { isOpenInvoice, REPORTED_PAYMENT_NOTE } from '@/services/wholesale/invoice-rules'
import {
  type B2BInvoice,
  getInvoiceReceipts,
  getRefundDue,
  voidWholesaleInvoice,
} from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Button } from '@/ui/button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { RecordInvoicePaymentDialog } from './record-invoice-payment-dialog'
import { RecordRefundDialog } from './record-refund-dialog'
import { TakeBackButton } from './take-back-button'

const REVERSAL = 'This reverses its receivable with a contra journal entry.'

/** What voiding an invoice does to its order. */
function consequenceOf({ order, buyer_email }: B2BInvoice): string {
  // Without an order there is nothing to tell, and the mail note is left out as well.
  if (!order) return ''
  const mailNote = buyer_email ? ' The buyer is told by email.' : ''
  if (order.status === 'partially_fulfilled')
    return `What has shipped of ${order.po_number} is billed on a new invoice, and the rest is cancelled.${mailNote}`
  if (order.status === 'fulfilled')
    return `${order.po_number} has shipped: the buyer will owe nothing for it, and all of its goods go back into the stock. What the buyer keeps has to be quoted, shipped and billed anew. Take only what is lost or damaged off the count.${mailNote}`
  return `${order.po_number} is cancelled.${mailNote}`
}

/**
 * Without payments, any invoice that isn't void yet can be voided. With payments, it must still be
 * open and its order partially fulfilled: 40 paid on a fulfilled order hides the button, while 0
 * paid on the same order shows it.
 */
const canVoid = (invoice: B2BInvoice) =>
  invoice.status !== 'void' &&
  (invoice.amount_paid === 0 || (isOpenInvoice(invoice) && invoice.order?.status === 'partially_fulfilled'))

/** The buttons of an invoice, and the dialogs that they open. */
export function useInvoiceActions() {
  const { confirm, dialog } = useConfirmDialog()
  const [paying, setPaying] = useState<B2BInvoice | null>(null)
  // Products are invalidated too, because voiding can put goods back into the stock.
  const voiding = useStoreMutation({
    mutationFn: voidWholesaleInvoice,
    invalidates: [WHOLESALE_KEY, ['products']],
    successToast: 'Invoice voided',
    errorToast: failureToast('Could not void invoice'),
  })
  // Changes nothing on the server as far as its two reads go: it is a mutation so that a click
  // starts it. Its data keeps the refund dialog open, and reset clears that data to close it.
  const refunding = useStoreMutation({
    mutationFn: async (storeId, invoice: B2BInvoice) => {
      // Both reads run at once, and if either fails there is no data, so the toast appears instead
      // of the dialog.
      const [receipts, due] = await Promise.all([
        getInvoiceReceipts(storeId, invoice.id),
        getRefundDue(storeId, invoice.id),
      ])
      return { invoice, receipts, due }
    },
    errorToast: failureToast('Could not load the payments'),
  })

  async function askToVoid(invoice: B2BInvoice) {
    const title = `Void invoice ${invoice.invoice_number}?`
    const paymentNote = invoice.payment_claimed_at ? REPORTED_PAYMENT_NOTE : ''
    const message = `${REVERSAL} ${consequenceOf(invoice)}${paymentNote}`
    if (await confirm({ title, message, confirmLabel: 'Void invoice', tone: 'danger', undo: null }))
      voiding.mutate(invoice)
  }

  return {
    actionsOf: (invoice: B2BInvoice) => (
      <>
        {canVoid(invoice) && (
          <TakeBackButton
            disabled={voiding.pendingInput?.id === invoice.id}
            onClick={() => askToVoid(invoice)}
          >
            {voiding.pendingInput?.id === invoice.id ? 'Voiding…' : 'Void'}
          </TakeBackButton>
        )}
        {invoice.amount_paid > 0 && (
          <Button
            size="sm"
            variant="ghost"
            busy={refunding.pendingInput?.id === invoice.id}
            onClick={() => refunding.mutate(invoice)}
          >
            Record refund
          </Button>
        )}
        {isOpenInvoice(invoice) && (
          <Button size="sm" onClick={() => setPaying(invoice)}>
            Record payment
          </Button>
        )}
      </>
    ),
    dialogs: (
      <>
        {dialog}
        {paying && <RecordInvoicePaymentDialog invoice={paying} onClose={() => setPaying(null)} />}
        {refunding.data && <RecordRefundDialog {...refunding.data} onClose={refunding.reset} />}
      </>
    ),
  }
}
