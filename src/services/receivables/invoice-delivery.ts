/*
 * Passes on a finished invoice PDF in two ways: as a stored copy whose address goes into the
 * collection's row, and as a mail that an edge function sends with the file inside. The upload
 * turns a thrown error into null, while the mail lets it reach the caller.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { uploadViaPresignedUrl } from '@/services/media/uploads'

/** Stores a copy of the invoice and returns its address. Never fails: the user has the file already. */
export async function uploadInvoicePdf(
  collectionId: string,
  pdf: Blob,
  storeId: string,
): Promise<string | null> {
  try {
    await setStoreContext(storeId)
    // The time in the name keeps a later copy of the same invoice apart from this one.
    const file = new File([pdf], `${collectionId}-${Date.now()}.pdf`, { type: 'application/pdf' })
    const { publicUrl } = await uploadViaPresignedUrl(file, { scope: 'invoices', ownerId: storeId })
    await backendClient.from('collections').update({ invoice_pdf_url: publicUrl }).eq('id', collectionId)
    return publicUrl
  } catch (error) {
    console.warn('Error uploading invoice PDF to R2:', error)
    return null
  }
}

function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    // A data URL looks like "data:application/pdf;base64,QUJD". Cutting through the first comma
    // leaves "QUJD", the bare base64.
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

/** The backend sets `invoice_sent_at` once the mail has gone out. */
export async function sendInvoiceEmail(
  collectionId: string,
  recipientEmail: string,
  storeId: string,
  pdf: File,
): Promise<{ mailed: boolean }> {
  await setStoreContext(storeId)
  return invokeEdgeFunction('email-notifications', {
    type: 'invoice',
    storeId,
    data: { recipientEmail, collectionId, pdfBase64: await blobToBase64(pdf), pdfFilename: pdf.name },
  })
}
