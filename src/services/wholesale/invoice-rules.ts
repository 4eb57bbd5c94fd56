import { roundToCents } from '@/foundation/money/money'

export const isOpenInvoice = ({ status }: { status: string }) =>
  ['issued', 'partially_paid', 'overdue'].includes(status)

/** What to say before an invoice is voided whose buyer reports a payment that isn't recorded. */
export const REPORTED_PAYMENT_NOTE =
  ' The buyer reports having paid: if the money has come, record the payment and a refund first, so that it isn’t forgotten.'

export const balanceOf = (invoice: { status: string; amount: number; amount_paid: number }) =>
  invoice.status === 'void' ? 0 : roundToCents(invoice.amount - invoice.amount_paid)
