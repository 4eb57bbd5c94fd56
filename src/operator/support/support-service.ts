import { queryOptions } from '@tanstack/react-query'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'

export interface SupportTicket {
  id: string
  frappe_ticket_id: string
  subject: string
  status: string
  /** "agency" for an agency's request about its own account. */
  ticket_kind: string
  /** The store, or the agency that asks about its own account. */
  sender_name: string | null
  agency_id: string | null
  escalation_reason: string | null
  is_overdue: boolean
  /** "mv" when the platform owes the next step. */
  owed_by: string
  hours_waiting: number
  resolver_kind: string | null
  resolver_email: string | null
  created_at: string
}

export interface SupportOversight {
  tickets: SupportTicket[]
  /** The requests resolved in the last 30 days. */
  attribution: { resolver_kind: string | null; resolved_count: number }[]
  breaches: number
}

export const getSupportOversight = () =>
  invokeEdgeFunction<SupportOversight>('manage-support-tickets', { action: 'list_operator' })

export const supportOversightQuery = queryOptions({
  queryKey: ['operator', 'support'],
  queryFn: getSupportOversight,
})
