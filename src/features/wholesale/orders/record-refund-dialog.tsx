/*
 * Records a refund on an invoice, split by the ways in which its money was received. For the
 * chosen method the form suggests the smaller of what came in that way and what is due, and
 * replaces the suggestion when the method changes, unless the user typed another amount. The
 * invoice is open again afterwards, so the success toast uses `nextStep` to say how to close it.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { recordedMethodLabel } from '@/services/payments/recorded-methods'
import {
  type B2BInvoice,
  type getInvoiceReceipts,
  recordWholesaleInvoiceRefund,
} from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { MoneyField, SelectField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { moneyAmount } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'
import { SaveError } from '../save-error'

const NOT_POSITIVE = 'Enter a positive amount.'

/** What closes the invoice again, which is open for what was given back. */
function nextStep({ order, amount_paid }: B2BInvoice, amount: number): string {
  // `amount_paid` is the figure from before the refund: 60 back of 60 is a full refund, whatever
  // the order's status, so this is tested first. For 20 of 60 the order's status decides, and an
  // invoice without an order gets the last text.
  if (amount >= amount_paid) return 'Void it if the goods won’t be delivered, or have come back.'
  if (order?.status === 'fulfilled')
    return 'If goods have come back, refund the rest too, and void it. If not, “Record payment” says how to close it.'
  return 'If the rest won’t be delivered, ship what is still paid for, then void it: that cancels the rest.'
}

interface RecordRefundDialogProps {
  invoice: B2BInvoice
  receipts: Awaited<ReturnType<typeof getInvoiceReceipts>>
  /** What was paid for goods that the buyer won't have or keep. */
  due: number
  onClose: () => void
}

/** Records money that was given back to the buyer, which goes the way it came. */
export function RecordRefundDialog({ invoice, receipts, due, onClose }: RecordRefundDialogProps) {
  const { formatPrice } = useCurrency()
  const isShipped = invoice.order?.status === 'fulfilled'
  // One reference for the whole dialog, so that a retry doesn't record it twice.
  const [reference] = useState(() => `refund-${Date.now()}`)
  const record = useStoreMutation({
    mutationFn: recordWholesaleInvoiceRefund,
    invalidates: [WHOLESALE_KEY],
    successToast: (_, { amount }) => ({
      title: `Refund of ${formatPrice(amount)} recorded`,
      description: `${invoice.invoice_number} is open again. ${nextStep(invoice, amount)}`,
    }),
    errorToast: false,
    onClose,
  })
  // A method without a receipt counts as 0, so the check in the schema refuses any positive amount
  // for it.
  const receivedBy = (method: string) => receipts.find((receipt) => receipt.method === method)?.amount ?? 0
  // With 49.50 received by bank and 40 due, this gives 40.00; with 10.50 in cash, 10.50. `|| null`
  // keeps a zero from being suggested, which the schema would refuse anyway.
  const dueBy = (method = '') => moneyText(Math.min(receivedBy(method), due) || null, 2)
  // The limit is what was received by the method, not what is due: with 40 due and 49.50 received,
  // 45 passes and 50 is refused. Without receipts, the form starts with no method.
  const form = useZodForm({
    schema: z
      .object({ amount: moneyAmount(NOT_POSITIVE, z.number().positive(NOT_POSITIVE)), method: z.string() })
      .refine(({ amount, method }) => amount <= receivedBy(method), {
        path: ['amount'],
        message: 'That is more than was received this way.',
      }),
    defaultValues: { amount: dueBy(receipts[0]?.method), method: receipts[0]?.method ?? '' },
    // `seenPaid` tells which paid amount the refund was based on.
    onSubmit: (values) =>
      record.mutateAsync({ ...values, invoiceId: invoice.id, reference, seenPaid: invoice.amount_paid }),
  })
  return (
    <FormDialog
      form={form}
      title={`Record refund — ${invoice.invoice_number}`}
      description={`Enter what you have paid back to the buyer yourself, or what the bank has taken back. ${
        isShipped
          ? 'If only some goods have come back, refund everything, void the invoice, and bill what the buyer keeps with a new quote. If that would pass their credit limit, set their terms to “Prepaid” before you accept it, or if some of the invoice was still unpaid, have the limit raised. If the buyer keeps everything, press “Record payment” afterwards: it says how to close the invoice, which puts the buyer on hold if it stays open.'
          : `${due < invoice.amount_paid ? `${formatPrice(due)} was paid for goods that haven’t shipped. ` : ''}The invoice stays open for that amount until you void it.`
      }`}
      submitLabel="Record refund"
      sentByButton
      onClose={onClose}
    >
      <MoneyField form={form} name="amount" label="Amount" />
      <SelectField
        form={form}
        name="method"
        label="Received by"
        onValueChange={(method) => {
          // An amount of one's own stays.
          const isSuggested = receipts.some((receipt) => dueBy(receipt.method) === form.getValues('amount'))
          // No flag records typing: the amount counts as suggested if its text equals the
          // suggestion for one of the receipts. It is then replaced, even if typed by hand.
          if (isSuggested) form.setValue('amount', dueBy(method))
        }}
        options={receipts.map(({ method, amount }) => ({
          value: method,
          label: `${recordedMethodLabel(method)} (${formatPrice(amount)})`,
        }))}
      />
      <SaveError error={record.error} />
    </FormDialog>
  )
}
