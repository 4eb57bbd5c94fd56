/*
 * Submits contact form messages, re-files stored ones and mails replies to them. Submitting and
 * re-filing go through database procedures, replying through an edge function. All three run
 * inside one wrapper that turns a thrown error into a `success: false` result, so callers check
 * `success` instead of catching.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { contactAddress } from '@/foundation/deployment/platform-addresses'
import { REPLY_MAILBOXES } from '@/foundation/deployment/reply-mailboxes'

export const CONTACT_REPLY_PERSONAS = REPLY_MAILBOXES.map((value) => ({
  value,
  label: contactAddress(value) + (value === 'noreply' ? ' (no replies)' : ''),
}))

export type ContactResult = { success: true; data?: unknown } | { success: false; error: string }

/**
 * Takes a function rather than a promise, so that the work starts inside the `try` and an error
 * thrown before its first `await` is caught too.
 */
async function attempt(fallback: string, work: () => Promise<unknown>): Promise<ContactResult> {
  try {
    // A null answer becomes undefined, while values such as 0 or false are kept.
    return { success: true, data: (await work()) ?? undefined }
  } catch (error) {
    return { success: false, error: getErrorMessage(error, fallback) }
  }
}

export interface ContactMessage {
  name: string
  email: string
  subject: string
  message: string
  inquiry_type?: string
  phone?: string
  company?: string
}

/**
 * Reads the page's address at the moment of sending, so it needs a browser.
 */
export const submitContactMessage = (message: ContactMessage) =>
  attempt('Failed to send your message. Please try again.', async () =>
    unwrap(
      await backendClient.rpc('submit_contact_message', {
        p_name: message.name,
        p_email: message.email,
        p_subject: message.subject,
        p_message: message.message,
        p_inquiry_type: message.inquiry_type ?? null,
        p_phone: message.phone ?? null,
        p_company: message.company ?? null,
        p_source_url: location.href,
      }),
      'Error submitting contact form:',
    ),
  )

export const setContactPriority = (id: string, priority: string, status?: string) =>
  attempt('Could not re-file that message', async () =>
    unwrap(
      await backendClient.rpc('contact_set_priority', {
        p_id: id,
        p_priority: priority,
        p_status: status ?? null,
      }),
    ),
  )

export interface ContactReplyDraft {
  /** The same when retrying, so that the reply is mailed once. */
  id: string
  submissionId: string
  persona: string
  subject: string
  message: string
}

/**
 * Only `submissionId` is renamed. The draft's `id` travels in the spread, and a retry has to pass
 * the same one.
 */
export const sendContactReply = ({ submissionId, ...reply }: ContactReplyDraft) =>
  attempt('Could not send that reply', () =>
    invokeEdgeFunction('contact-reply', { submission_id: submissionId, ...reply }),
  )
