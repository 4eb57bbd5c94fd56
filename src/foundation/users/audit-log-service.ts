/*
 * Reads and writes the record of what people did in a store. Both functions set the store context
 * first and also name the store in the request itself. Reading passes its result through unwrap,
 * while writing turns a failure into a console message, so a caller can await it without a try of
 * its own.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type AuditLogEntry = Row<'audit_log'>

export interface AuditLogOptions {
  actorId?: string
  entityType?: string
  action?: string
  since?: string
  limit?: number
}

export async function getAuditLog(
  storeId: string,
  { actorId, entityType, action, since, limit = 500 }: AuditLogOptions = {},
): Promise<AuditLogEntry[]> {
  await setStoreContext(storeId)
  let query = backendClient
    .from('audit_log')
    .select('*')
    .eq('environment', 'production')
    .eq('store_id', storeId)
    .order('occurred_at', { ascending: false })
  // The filters add up, and an empty string counts as no filter.
  if (actorId) query = query.eq('actor_id', actorId)
  if (entityType) query = query.eq('entity_type', entityType)
  if (action) query = query.eq('action', action)
  if (since) query = query.gte('occurred_at', since)
  // The newest entries come first, so the limit drops the oldest matches.
  return unwrap(await query.limit(limit))
}

export interface AuditEvent {
  action: string
  summary?: string
  entityType?: string
  entityId?: string
  entityLabel?: string
  metadata?: Record<string, Json>
}

/** Logs an action in a store. Never throws: the action itself has succeeded. */
export async function logAuditEvent(storeId: string, event: AuditEvent): Promise<void> {
  try {
    await setStoreContext(storeId)
    const { error } = await backendClient.rpc('log_audit_event', {
      p_store_id: storeId,
      p_action: event.action,
      p_summary: event.summary ?? null,
      p_entity_type: event.entityType ?? null,
      p_entity_id: event.entityId ?? null,
      p_entity_label: event.entityLabel ?? null,
      p_metadata: event.metadata ?? {},
      p_source: null,
    })
    // A refused call comes back as a value here; the catch below takes what is thrown, such as a
    // failing setStoreContext.
    if (error) console.error('logAuditEvent failed:', error.message)
  } catch (error) {
    console.error('logAuditEvent failed:', error)
  }
}
