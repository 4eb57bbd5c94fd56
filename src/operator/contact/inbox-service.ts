/*
 * Reads contact submissions and their replies from the backend and wraps both reads as query
 * options. The inbox query asks for the newest 500 submissions, while a replies query loads the
 * answers to one submission, oldest first. Both keys start with `INBOX_KEY`, so invalidating that
 * prefix refreshes the list and an open thread together.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { searchFilter } from '@/foundation/backend/search-filter'
import { unwrap } from '@/foundation/backend/unwrap'

export type ContactSubmission = Row<'contact_submissions'>

export const INBOX_KEY = ['operator', 'contact']

interface InboxFilters {
  status?: ContactSubmission['status']
  priority?: string
  search?: string
  limit?: number
}

export async function listContactSubmissions({
  status,
  priority,
  search,
  limit = DEFAULT_QUERY_CAP,
}: InboxFilters = {}) {
  let query = backendClient.from('contact_submissions').select()
  if (status) query = query.eq('status', status)
  if (priority) query = query.eq('priority', priority)
  // A search made up of spaces adds no condition. Chained filters are joined with AND, so status
  // and priority still narrow whatever this group of four columns matches.
  if (search?.trim()) query = query.or(searchFilter(['name', 'email', 'subject', 'message'], search))
  return unwrap(
    await query.order('created_at', { ascending: false }).limit(limit),
    'Error fetching contact submissions:',
  )
}

const listContactReplies = async (submissionId: string) =>
  unwrap(
    await backendClient.from('contact_replies').select().eq('submission_id', submissionId).order('sent_at'),
  )

export const inboxQuery = queryOptions({
  queryKey: [...INBOX_KEY, 'messages'],
  queryFn: () => listContactSubmissions({ limit: 500 }),
})

export const repliesQuery = (submissionId: string) =>
  queryOptions({
    queryKey: [...INBOX_KEY, 'replies', submissionId],
    queryFn: () => listContactReplies(submissionId),
  })
