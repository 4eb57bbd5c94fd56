/*
 * Records a payment on an invoice. The balance from `balanceOf` serves as the suggested amount,
 * the upper limit and the figure in the description, so the three agree. Submitting sends the
 * amount and method with the dialog's reference and the paid amount it was based on; errors appear
 * inside the dialog.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { RECORDED_METHODS } from '@/services/payments/recorded-methods'
import { balanceOf } from '@/services/wholesale/invoice-rules'
import { type B2BInvoice, recordWholesaleInvoicePayment } from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { MoneyField, SelectField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { moneyAmount } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'
import { SaveError } from '../save-error'

const NOT_POSITIVE = 'Enter a positive amount.'
/**
 * Starts with a full stop because it is appended to the sentence about the balance, for every
 * status other than `issued`.
 */
const UNPAID_REST_HINT =
  '. If the buyer needn’t or will never pay it, record it as paid in cash. Then add a journal entry that credits Cash with it and debits Bad Debt Expense or, for a discount, Sales Tax Payable with the tax in it and Discount Given with the rest.'

export function RecordInvoicePaymentDialog({
  invoice,
  onClose,
}: {
  invoice: B2BInvoice
  onClose: () => void
}) {
  const { formatPrice } = useCurrency()
  // One reference for the whole dialog, so that a retry doesn't pay twice.
  const [reference] = useState(() => `manual-${Date.now()}`)
  const remaining = balanceOf(invoice)
  const record = useStoreMutation({
    mutationFn: recordWholesaleInvoicePayment,
    invalidates: [WHOLESALE_KEY],
    successToast: (_, { amount }) => ({
      title: 'Payment recorded',
      description: `${formatPrice(amount)} settled.`,
    }),
    errorToast: false,
    onClose,
  })
  const tooMuch = `Amount cannot exceed the remaining balance (${formatPrice(remaining)}).`
  // With 80 left, the field starts at 80.00; 80.01 fails with `tooMuch`, and 0 with
  // `NOT_POSITIVE`. Smaller amounts pass, so an invoice can be paid in parts.
  const form = useZodForm({
    schema: z.object({
      amount: moneyAmount(NOT_POSITIVE, z.number().positive(NOT_POSITIVE).max(remaining, tooMuch)),
      method: z.string(),
    }),
    defaultValues: { amount: moneyText(remaining, 2), method: 'bank' },
    // `seenPaid` is the paid amount as this dialog knew it, on which the balance and the limit
    // rest.
    onSubmit: (values) =>
      record.mutateAsync({ ...values, invoiceId: invoice.id, reference, seenPaid: invoice.amount_paid }),
  })
  return (
    <FormDialog
      form={form}
      title={`Record payment — ${invoice.invoice_number}`}
      description={`Remaining balance: ${formatPrice(remaining)}${invoice.status === 'issued' ? '' : UNPAID_REST_HINT}`}
      submitLabel="Record payment"
      sentByButton
      onClose={onClose}
    >
      <MoneyField form={form} name="amount" label="Amount" />
      <SelectField form={form} name="method" label="Method" options={RECORDED_METHODS} />
      <SaveError error={record.error} />
    </FormDialog>
  )
}
