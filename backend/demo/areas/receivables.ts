/*
 * Inserts the first store's invoice payment methods in array order. The instructions are built
 * from the same details object that is stored as JSON, so a change to the details reaches both.
 */
import { buildPaymentInstructions } from '../../../src/services/receivables/payment-instructions.ts'
import type { Demo } from '../demo-context.ts'

const METHODS = [
  {
    name: 'Business Bank Account',
    type: 'bank_transfer',
    details: { bank_name: 'Demo Bank', account_number: '0100200300', account_name: 'Operating account' },
  },
  {
    name: 'Pay by Card',
    type: 'card',
    details: { payment_url: 'https://pay.example.com/demo', show_qr: true },
  },
]

/** The ways to pay that the first store's invoices print. */
export default async function addInvoicePaymentMethods({ backend, stores }: Demo): Promise<void> {
  // The index starts at 0 and display_order at 1. The bank method has neither show_qr nor
  // payment_url, so the fallbacks fill its two QR columns.
  for (const [index, { name, type, details }] of METHODS.entries()) {
    await backend.database.query(
      `insert into invoice_payment_settings (store_id, method_name, method_type, instructions, account_details,
         display_order, show_qr_code, qr_code_data)
       values ($1, $2, $3, $4, $5::text::jsonb, $6, $7, $8)`,
      [
        stores.first,
        name,
        type,
        buildPaymentInstructions(type, details),
        JSON.stringify(details),
        index + 1,
        details.show_qr ?? false,
        details.payment_url ?? '',
      ],
    )
  }
}
