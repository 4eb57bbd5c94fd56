/*
 * Books a refund of part of an order's total. Two queries feed it, the order's refunds and its
 * returns: they supply the text that warns against refunding something twice, and a total that
 * travels with the write. Submitting is blocked until both have settled. The form validates the
 * amount, the mutation books it, and success calls `onRefunded`, which leaves closing to the
 * parent.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { sumOf } from '@/services/checkout/till-payments'
import {
  type OnlineOrder,
  OnlineOrdersService,
  orderReturnsQuery,
} from '@/services/online-orders/online-orders-service'
import { refundsQuery } from '@/services/payments/refunds-service'
import { MoneyField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { moneyAmount } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { platformRefundNote } from './order-amounts'

const INVALID = 'Enter an amount above 0'
/**
 * Zero and negative amounts fail the positive check with the same text that moneyAmount gets.
 */
const schema = z.object({ amount: moneyAmount(INVALID, z.number().positive(INVALID)) })

interface PartialRefundDialogProps {
  order: OnlineOrder
  onClose: () => void
  onRefunded: () => void
}

export function PartialRefundDialog({ order, onClose, onRefunded }: PartialRefundDialogProps) {
  const { formatPrice } = useCurrency()
  // Generated once per mounted dialog, so submitting again after a failure sends the same id
  // instead of a new one for the same refund.
  const [refundId] = useState(newId)
  const refunds = useQuery(refundsQuery(useStoreId(), { online_order_id: order.id }))
  // Undefined while loading and 0 without refunds. Both are falsy, so the description leaves out
  // the part about earlier refunds.
  const refunded = refunds.data && sumOf(refunds.data)
  const { data: returns = [], isPending } = useQuery(orderReturnsQuery(order))
  // Everything given back as this dialog knows it, returns included. With refunds of 10 and 5 and
  // a return that gave back 20, `refunded` is 15 but this is 35. It stays undefined until the
  // refunds are loaded.
  const seenRefunded =
    refunds.data && sumOf([...refunds.data, ...returns.map((one) => ({ amount: one.given_back }))])
  // False when the order has no returns, which is why the description adds `|| ''`: otherwise it
  // would print the word "false".
  const settledNote =
    returns.length > 0 &&
    ` What came back with ${returns.map(({ return_number }) => return_number).join(', ')} is settled there: don’t refund it here as well.`
  const refund = useStoreMutation({
    mutationFn: (storeId, amount: number) =>
      OnlineOrdersService.refundInPart(storeId, order.id, refundId, amount, seenRefunded),
    invalidates: [['online-orders'], ['refunds']],
    successToast: (_, amount) => `${formatPrice(amount)} of ${order.order_number} booked as refunded.`,
    errorToast: 'Could not refund the order',
  })
  const form = useZodForm({
    schema,
    defaultValues: { amount: '' },
    // `onRefunded` hangs on the success of this one call, so a failed refund doesn't make the
    // parent close the dialog.
    onSubmit: ({ amount }) => refund.mutateAsync(amount, { onSuccess: onRefunded }),
  })
  return (
    <FormDialog
      size="sm"
      form={form}
      title={`Refund part of ${order.order_number}`}
      description={`The order came to ${formatPrice(order.total_amount)}${refunded ? `, and ${formatPrice(refunded)} of it is refunded already` : ''}.${settledNote || ''} The amount counts for goods before delivery, and is booked with their tax. To refund all that is left, choose "Refunded" instead.${platformRefundNote(order)}${order.marketplace_order_group_id ? ' Check the amount: this cannot be undone.' : ''}`}
      submitLabel="Refund"
      submitDisabled={refunds.isPending || isPending}
      onClose={onClose}
    >
      <MoneyField
        form={form}
        name="amount"
        label="Amount to refund"
        required
        hint='If goods come back, rather let the customer ask for a return on the page of their order, where you take returns: that also puts them into stock. This does not: count them in under Inventory. Where the journal takes that for an "Inventory restock", debit Owners Capital and credit Cost of Goods Sold with it, or the profit is too low by that.'
      />
    </FormDialog>
  )
}
