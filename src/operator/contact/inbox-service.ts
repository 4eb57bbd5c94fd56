import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type ContactSubmission = Row<'contact_submissions'>

export const INBOX_KEY = ['operator', 'contact']

export const listContactSubmissions = async (limit = 500) =>
  unwrap(
    await backendClient
      .from('contact_submissions')
      .select()
      .order('created_at', { ascending: false })
      .limit(limit),
    'Error fetching contact submissions:',
  )

export const listContactReplies = async (submissionId: string) =>
  unwrap(
    await backendClient.from('contact_replies').select().eq('submission_id', submissionId).order('sent_at'),
  )

export const inboxQuery = queryOptions({
  queryKey: [...INBOX_KEY, 'messages'],
  queryFn: () => listContactSubmissions(),
})

export const repliesQuery = (submissionId: string) =>
  queryOptions({
    queryKey: [...INBOX_KEY, 'replies', submissionId],
    queryFn: () => listContactReplies(submissionId),
  })
