/*
 * Decides the order of the inbox and how a reply starts, from plain values and without a request.
 */
import type { ContactSubmission } from './inbox-service'

/** In the order of the inbox, after the messages that are not yet sorted. */
export const CONTACT_PRIORITIES = [
  { value: 'urgent', label: 'Urgent', tone: 'danger' },
  { value: 'important', label: 'Important', tone: 'warning' },
  { value: 'normal', label: 'Normal', tone: 'brand' },
  { value: 'low', label: 'Low', tone: 'neutral' },
  { value: 'spam', label: 'Spam', tone: 'neutral' },
] as const

type Sortable = Pick<ContactSubmission, 'priority' | 'created_at'>

/**
 * A null priority is not found and gives -1, which puts unsorted messages before urgent at 0.
 */
const rank = ({ priority }: Sortable) => CONTACT_PRIORITIES.findIndex(({ value }) => value === priority)

/**
 * Dates count only when the ranks are equal and their difference is 0.
 */
export const byNeed = (a: Sortable, b: Sortable) =>
  rank(a) - rank(b) || Date.parse(b.created_at) - Date.parse(a.created_at)

/**
 * Case matters: 're: prices' gets another prefix.
 */
export const replySubject = (subject: string | null) =>
  subject?.startsWith('Re:') ? subject : `Re: ${subject ?? 'your message'}`

/**
 * Topics must be in lower case, as `personaFor` lowers what it compares.
 */
const TOPICS_BY_PERSONA = {
  partnerships: ['agency', 'partnership', 'marketplace', 'b2b'],
  billing: ['billing'],
  security: ['security'],
  sales: ['sales', 'enterprise', 'migration'],
}

export const personaFor = (topic: string | null) =>
  Object.entries(TOPICS_BY_PERSONA).find(([, topics]) => topics.includes(topic?.toLowerCase() ?? ''))?.[0] ??
  'support'
