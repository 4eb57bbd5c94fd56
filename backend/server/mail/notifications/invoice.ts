/*
 * Emails a store's invoice to an address that the caller names, with an optional PDF that the
 * caller supplies. The request is validated first, then the invoice is read from the database, so
 * amounts and names in the text never come from the caller. Two hourly limits are passed before
 * `sendCustomerMessage` gets the mail, and the collection is marked as sent only afterwards.
 */
import * as z from 'zod'
import { ACTIONS } from '../../../../src/foundation/backend/database.ts'
import { isEmailAddress } from '../../../../src/foundation/text/email.ts'
import { limit } from '../../auth/limits.ts'
import { HttpError, parseBody, requireUserId } from '../../edge-function.ts'
import { sendCustomerMessage } from '../customer-message.ts'
import type { EmailNotification } from '../email-notification.ts'

/** 10 MB in Base64; mail servers refuse much more. */
const MAX_PDF_LENGTH = 14_000_000
/** "%PDF-" in Base64. */
const PDF_SIGNATURE = 'JVBERi'
/**
 * The first bounds what one user sends in total, the second what one store sends to one address,
 * whoever sends it.
 */
const HOURLY_MAILS = { perUser: 120, perRecipient: 20 }

/**
 * Commas, semicolons and angle brackets are refused so that the text stays a single address. The
 * last check compares two negations, so it passes when both the content and the name are there or
 * both are missing: a name alone gives true === false and is refused.
 */
const request = z.object({
  data: z
    .object({
      collectionId: z.guid(),
      recipientEmail: z
        .string()
        .trim()
        .max(254)
        .refine((text) => isEmailAddress(text) && !/[,;<>]/.test(text), 'Enter a valid email address.'),
      pdfBase64: z
        .string()
        .max(MAX_PDF_LENGTH, 'The invoice is too large to send by email.')
        .refine(
          (text) => text.startsWith(PDF_SIGNATURE) && !/[^\w+/=]/.test(text),
          'The attachment is not a PDF.',
        )
        .optional(),
      pdfFilename: z.string().min(1).max(200).optional(),
    })
    .refine(
      (data) => !data.pdfBase64 === !data.pdfFilename,
      'The attachment needs its content and its name.',
    ),
})

/**
 * Amounts and the day arrive as text ready for the mail. Whether it is paid is decided in SQL,
 * where a balance of zero or below counts as paid.
 */
interface Invoice {
  reference: string
  customer_name: string | null
  store_name: string
  is_paid: boolean
  total: string
  due: string
  due_day: string
}

export default {
  ...ACTIONS.change_receivables,
  async send(call, storeId) {
    const { collectionId, recipientEmail, pdfBase64, pdfFilename } = parseBody(call, request).data
    const { database } = call.backend
    const [invoice] = await database.query<Invoice>(
      `select coalesce(nullif(c.reference_number, ''), 'INV-' || left(c.id::text, 8)) as reference,
         c.customer_name, s.store_name, c.balance <= 0 as is_paid, app.money_text(s.id, c.amount) as total,
         app.money_text(s.id, c.balance) as due, to_char(c.due_date, 'FMDD FMMonth YYYY') as due_day
       from collection_list c join stores s on s.id = c.store_id where c.id = $1 and s.id = $2`,
      [collectionId, storeId],
    )
    // The query matches the store as well as the id, so another store's collection ends here too,
    // before either limit is reached.
    if (!invoice) throw new HttpError('not_found', 'Collection not found', 404)

    // The caller chooses the recipient and the file, so the volume is bounded.
    await limit(call.backend, `invoice mail ${requireUserId(call)}`, HOURLY_MAILS.perUser, 60)
    // Lower case makes spellings that differ only in capitals share one count.
    const recipient = `${storeId} ${recipientEmail.toLowerCase()}`
    await limit(call.backend, `invoice mail ${recipient}`, HOURLY_MAILS.perRecipient, 60)

    // "March.PDF" becomes "March.pdf", and "a/b" becomes "a-b.pdf", since slashes, backslashes and
    // control characters are replaced. Without a PDF the result goes unused.
    const filename = `${pdfFilename?.replace(/\.pdf$/i, '').replace(/[\\/\p{C}]/gu, '-')}.pdf`
    const carrier = await sendCustomerMessage(call.backend, storeId, {
      to: recipientEmail,
      subject: `Invoice ${invoice.reference} from ${invoice.store_name}`,
      text: [
        invoice.customer_name ? `Dear ${invoice.customer_name},` : 'Hello,',
        `Your invoice ${invoice.reference} comes to ${invoice.total}.${pdfBase64 ? ' It is attached as a PDF.' : ''}`,
        invoice.is_paid
          ? 'It has been paid in full. Thank you.'
          : `Please pay ${invoice.due} by ${invoice.due_day}.`,
      ],
      attachments: pdfBase64 ? [{ filename, contentType: 'application/pdf', base64: pdfBase64 }] : [],
    })
    // Reached only if the hand-over didn't throw, so a failed mail leaves the date as it was.
    await database.query('update collections set invoice_sent_at = now() where id = $1', [collectionId])
    // Without a mail server, it waits in the outbox.
    return { success: true, mailed: carrier !== 'platform' || call.backend.settings.smtpUrl !== null }
  },
} satisfies EmailNotification
