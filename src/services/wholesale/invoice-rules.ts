import { roundToCents } from '@/foundation/money/money'

export const isOpenInvoice = ({ status }: { status: string }) =>
  ['issued', 'partially_paid', 'overdue'].includes(status)

export const balanceOf = (invoice: { amount: number; amount_paid: number }) =>
  roundToCents(invoice.amount - invoice.amount_paid)
