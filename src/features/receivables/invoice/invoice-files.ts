/*
 * Gathers what an invoice or receipt needs, has the matching generator build the PDF and saves it
 * on the user's device. Both exported functions load their data through readDocumentData and save
 * through download, and each imports its generator on demand. The invoice is also uploaded and its
 * file handed back to the caller, while the receipt is only saved.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { saveFile } from '@/foundation/files/save-file'
import { formatStoreDate } from '@/foundation/locale/dates'
import { type CurrencyDescriptor, roundToCents } from '@/foundation/money/money'
import { uploadInvoicePdf } from '@/services/receivables/invoice-delivery'
import type { InvoicePaymentMethod } from '@/services/receivables/invoice-payment-methods'
import {
  type Collection,
  getCollectionWithItems,
  getLatestPayment,
} from '@/services/receivables/receivables-service'
import { getInvoiceSettings } from '@/services/settings/store-settings-service'

/** Read afresh, and any failure stops the document: an invoice without its issuer, lines or tax would be wrong. */
async function readDocumentData(storeId: string, collectionId: string) {
  const collection = await getCollectionWithItems(storeId, collectionId)
  const { full_address, ...store } = unwrap(
    await backendClient
      .from('stores')
      .select('name:store_name, full_address, address, city, country, phone, email, website, logo:logo_url')
      .eq('id', storeId)
      .single(),
  )
  // The settings write the first, and the second is only in older records.
  const storeDetails = { ...store, address: full_address || store.address }
  const customerDetails = {
    name: collection.customer_name,
    email: collection.customer_email,
    phone: collection.customer_phone,
    address: collection.customer_address,
  }
  return { collection, storeDetails, customerDetails, lineItems: collection.line_items }
}

/**
 * The name uses the reference number if there is one, as in "Invoice-INV-7.pdf", and otherwise the
 * first eight characters of the id. The same File is saved and returned, so the uploaded or mailed
 * copy has that name too.
 */
function download(pdf: Blob, kind: string, { id, reference_number }: Collection): File {
  const file = new File([pdf], `${kind}-${reference_number || id.slice(0, 8)}.pdf`, { type: pdf.type })
  saveFile(file)
  return file
}

interface DocumentRequest {
  collectionId: string
  currency: CurrencyDescriptor
}

/** Saves the invoice on the device and stores a copy. */
export async function downloadInvoice(
  storeId: string,
  { collectionId, ...given }: DocumentRequest & { paymentMethods: InvoicePaymentMethod[] },
) {
  // The three loads don't depend on each other and run together. If one rejects, nothing is
  // generated or saved. A store without a settings row gets an empty object.
  const [data, [invoiceSettings = {}], { generateInvoicePdf }] = await Promise.all([
    readDocumentData(storeId, collectionId),
    getInvoiceSettings(storeId),
    import('../documents/invoice-pdf'),
  ])
  const pdf = await generateInvoicePdf({ ...data, ...given, invoiceSettings })
  const file = download(pdf, 'Invoice', data.collection)
  // The file is already on the device when the upload starts, and the result waits for the upload
  // because it carries the link. The email is the one just read, so the dialog can prefer it to
  // its older copy.
  return {
    file,
    customer_email: data.collection.customer_email,
    url: await uploadInvoicePdf(collectionId, file, storeId),
    methodCount: given.paymentMethods.length,
  }
}

export async function downloadPaymentReceipt(
  storeId: string,
  { collectionId, ...given }: DocumentRequest & { timeZone: string },
): Promise<void> {
  const [data, payment, { generatePaymentReceiptPdf }] = await Promise.all([
    readDocumentData(storeId, collectionId),
    getLatestPayment(storeId, collectionId),
    import('../documents/payment-receipt-pdf'),
  ])
  const { collection } = data
  // Checked against the fresh record, since the dialog may have been opened while the invoice
  // still counted as paid. It comes before generating, so no receipt is saved.
  if (collection.balance > 0) throw new Error('This invoice is no longer fully paid.')
  // Without a recorded payment the time of sale stands in; if that is missing too, the receipt
  // gets no date.
  const paidOn = payment?.payment_date ?? collection.sold_at
  // The latest payment's details win over those on the collection. Earlier payments are the total
  // less the latest: 100 paid in all and 40 last gives 60. Rounding removes floating-point
  // remains, as 0.3 - 0.1 is not exactly 0.2.
  const pdf = await generatePaymentReceiptPdf({
    ...data,
    ...given,
    paymentMethod: payment?.payment_method || collection.payment_method || 'Payment received',
    transactionReference: payment?.transaction_reference || collection.payment_reference,
    paymentDate: paidOn ? formatStoreDate(paidOn, given.timeZone) : undefined,
    previousPayments: payment ? roundToCents(collection.amount_paid - payment.amount) : 0,
  })
  download(pdf, 'Receipt', collection)
}
