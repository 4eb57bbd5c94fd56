/*
 * Reads and writes support tickets through one edge function, where `action` in the body selects
 * the operation.
 */
import { queryOptions } from '@tanstack/react-query'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'

export interface AgencySupportTicket {
  id: string
  frappe_ticket_id: string
  subject: string
  status: string | null
  escalation_reason: string | null
  is_overdue: boolean
  ticket_kind: 'merchant' | 'agency'
  /** Null for the agency's own. */
  merchant_name: string | null
  last_reply: string | null
  last_reply_at: string | null
  created_at: string
  updated_at: string
}

/** The backend finds the agency from the signed-in user. */
const call = <Answer>(body: Record<string, string>) =>
  invokeEdgeFunction<Answer>('manage-support-tickets', body)

/**
 * Builds a query factory per action. The agency id goes into the cache key but not into the
 * request, so each agency has its own cached list, and the action keeps merchant and own tickets
 * apart.
 */
const ticketsQuery = (action: string) => (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'support', action],
    // An answer without `tickets` becomes an empty list.
    queryFn: async () => (await call<{ tickets?: AgencySupportTicket[] }>({ action })).tickets ?? [],
  })

export const merchantTicketsQuery = ticketsQuery('list_agency')
export const ownTicketsQuery = ticketsQuery('list_agency_own')

export const createAgencyTicket = (request: { message_id: string; subject: string; message: string }) =>
  call({ action: 'create_agency', ...request })

/**
 * Addresses the ticket by `frappe_ticket_id`, not by the `id` used for rows.
 */
export const replyToAgencyTicket = (
  ticket: AgencySupportTicket,
  reply: { message_id: string; message: string },
) => call({ action: 'reply_agency', ticket_id: ticket.frappe_ticket_id, ...reply })
