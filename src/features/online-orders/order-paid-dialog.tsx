/*
 * Asks for the payment method before an order is marked as paid, then passes the status and the
 * method to onPaid as one set of changes. Nothing is saved here.
 */
import * as z from 'zod'
import type { OnlineOrder, OrderChanges } from '@/services/online-orders/online-orders-service'
import { RECORDED_METHODS } from '@/services/payments/recorded-methods'
import { SelectField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'

interface OrderPaidDialogProps {
  order: OnlineOrder
  onClose: () => void
  /**
   * Returns nothing to wait for, so the form doesn't learn whether saving worked.
   */
  onPaid: (changes: OrderChanges) => void
}

/** Asks how the store was paid for an order, since its books keep cash apart from the bank. */
export function OrderPaidDialog({ order, onClose, onPaid }: OrderPaidDialogProps) {
  // Case is ignored: "Cash" preselects cash, while "card" or a missing method preselects the bank.
  // The merchant can still change it.
  const form = useZodForm({
    schema: z.object({ payment_method: z.string() }),
    // Any other method counts as the bank.
    defaultValues: { payment_method: order.payment_method?.toLowerCase() === 'cash' ? 'cash' : 'bank' },
    onSubmit: (values): void => onPaid({ payment_status: 'paid', ...values }),
  })
  return (
    <FormDialog
      size="sm"
      form={form}
      title={`Mark ${order.order_number} as paid?`}
      description={
        order.order_status === 'cancelled' &&
        'This order is cancelled, and its goods are for sale again. If you still send them, change the order status too.'
      }
      submitLabel="Mark as paid"
      onClose={onClose}
    >
      <SelectField form={form} name="payment_method" label="Method" options={RECORDED_METHODS} />
    </FormDialog>
  )
}
