/*
 * Reads and writes the status_incidents table. Posting and updating store the row first, then ask
 * an edge function to tell the subscribers and return its count. The row type is derived from the
 * list query, so a change to the select changes it everywhere.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { INFRASTRUCTURE_KEY } from '../status-service'
import type { IncidentForm } from './incident-form'

const incidents = () => backendClient.from('status_incidents')

export const listStatusIncidents = async () =>
  unwrap(await incidents().select('*').order('created_at', { ascending: false }).limit(100))

export type StatusIncident = Awaited<ReturnType<typeof listStatusIncidents>>[number]

export const incidentsQuery = queryOptions({
  queryKey: [...INFRASTRUCTURE_KEY, 'incidents'],
  queryFn: listStatusIncidents,
  staleTime: 0,
})

/** Saving publishes. `emailed` counts the subscribers who were told; failing to tell them doesn't undo the save. */
export async function postStatusIncident(form: IncidentForm & { id: string }): Promise<{ emailed: number }> {
  // An empty body is stored as null. The request goes out at the await below, once select and
  // single are added.
  const posted = incidents().upsert({ ...form, body: form.body || null, published: true })
  const { id } = unwrap(await posted.select('id').single())
  return notifySubscribers(id, 'posted')
}

export async function updateStatusIncident(
  id: string,
  changes: Partial<IncidentForm>,
): Promise<{ emailed: number }> {
  const updated = incidents().update({ ...changes, published: true, acknowledged: true })
  // Reads back the stored status to choose the event, because the changes may not include one.
  const { status } = unwrap(await updated.eq('id', id).select('status').single())
  return notifySubscribers(id, status === 'resolved' ? 'resolved' : 'updated')
}

/**
 * A failed call becomes a count of 0, so callers never see it reject.
 */
function notifySubscribers(incident_id: string, event: string) {
  return invokeEdgeFunction<{ emailed: number }>(
    'status-notify',
    { incident_id, event },
    { skipLog: true },
  ).catch(() => ({ emailed: 0 }))
}

export async function deleteStatusIncident(id: string): Promise<void> {
  // Asking for the deleted row makes single() report an error when no row matched.
  unwrap(await incidents().delete().eq('id', id).select('id').single())
}
