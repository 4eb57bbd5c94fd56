/*
 * Holds the queries and mutations for support tickets and deleted items, all of which go through
 * one edge function that is told by an action name what to do. Query keys start with the store's
 * id, which keeps the caches of different stores apart.
 */
import { queryOptions } from '@tanstack/react-query'
import { refreshCachesAfterSoftDelete } from '@/foundation/backend/edge-caches'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { RESTORE_WINDOW_DAYS } from '@/ui/restore-window'

/**
 * A ticket has two identifiers: id serves as the row key in the list, while frappe_ticket_id is
 * shown to the user and sent to the backend.
 */
export interface SupportTicket {
  id: string
  /** The request's number. */
  frappe_ticket_id: string
  subject: string
  status: string
  resolver_kind: string | null
  created_at: string
  updated_at: string
}

export interface SupportRequests {
  tickets: SupportTicket[]
  /** Whether there is an address that requests go to. */
  is_read: boolean
}

interface SupportTicketMessage {
  id: string
  /** "Sent" was written by support. */
  sent_or_received: string
  communication_date: string
  content: string
}

export interface DeletedItem {
  audit_id: string
  entity_type: string
  label: string | null
  deleted_at: string
  restorable: boolean
}

/**
 * The fields are spread last, so one named action or storeId would replace the value given here.
 */
const call = <Answer>(storeId: string, action: string, fields?: object) =>
  invokeEdgeFunction<Answer>('manage-support-tickets', { action, storeId, ...fields })

export const supportTicketsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'support-tickets'],
    queryFn: () => call<SupportRequests>(storeId, 'list'),
    refetchOnMount: 'always',
  })

/**
 * The key extends that of the list, so invalidating the list's key by prefix also reaches each
 * opened request.
 */
export const supportTicketQuery = (storeId: string, number: string) =>
  queryOptions({
    queryKey: [storeId, 'support-tickets', number],
    queryFn: () =>
      call<{ ticket: SupportTicket; messages: SupportTicketMessage[] }>(storeId, 'get', {
        ticket_id: number,
      }),
    refetchOnMount: 'always',
  })

/**
 * The form gives an empty topic when none was chosen; it becomes undefined here, so no empty
 * support_type is sent.
 */
export const createSupportTicket = (
  storeId: string,
  { topic, ...request }: { message_id: string; subject: string; message: string; topic: string },
) => call(storeId, 'create', { ...request, support_type: topic || undefined })

export const replyToSupportTicket = (
  storeId: string,
  reply: { message_id: string; ticket_id: string; message: string },
) => call(storeId, 'reply', reply)

export const deletedItemsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'deleted-items'],
    queryFn: async () =>
      (await call<{ deletions: DeletedItem[] }>(storeId, 'list_deleted', { days: RESTORE_WINDOW_DAYS }))
        .deletions,
    refetchOnMount: 'always',
  })

export async function restoreDeletedItem(
  storeId: string,
  { entity_type, audit_id }: DeletedItem,
): Promise<void> {
  // The restore must have finished before the caches are refreshed, or they could reload without
  // the item. If it fails, the refresh is skipped.
  await call(storeId, 'restore', { entity_type, audit_id })
  await refreshCachesAfterSoftDelete(entity_type, storeId)
}
