import type { Procedures } from '../audiences.ts'

export default {
  mark_refund_sent: 'till',
  refund_order_in_part: 'owner',
} satisfies Procedures
