/*
 * Keeps collections and invoice payments with `owner`, from the summary to the write-off.
 */
import type { Procedures } from '../audiences.ts'

export default {
  collection_summary: 'owner',
  order_invoice_payment_methods: 'owner',
  pay_invoice_as_sale: 'owner',
  record_collection_payment: 'owner',
  save_collection: 'owner',
  write_off_collection: 'owner',
} satisfies Procedures
