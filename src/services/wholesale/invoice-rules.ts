import { roundToCents } from '@/foundation/money/money'

export const isOpenInvoice = ({ status }: { status: string }) =>
  ['issued', 'partially_paid', 'overdue'].includes(status)

export const balanceOf = (invoice: { status: string; amount: number; amount_paid: number }) =>
  invoice.status === 'void' ? 0 : roundToCents(invoice.amount - invoice.amount_paid)
