import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { INFRASTRUCTURE_KEY } from '../status-service'
import type { IncidentForm } from './incident-form'

const incidents = () => backendClient.from('status_incidents')

const listStatusIncidents = async () =>
  unwrap(await incidents().select('*').order('created_at', { ascending: false }).limit(100))

export type StatusIncident = Awaited<ReturnType<typeof listStatusIncidents>>[number]

export const incidentsQuery = queryOptions({
  queryKey: [...INFRASTRUCTURE_KEY, 'incidents'],
  queryFn: listStatusIncidents,
  staleTime: 0,
})

/** Saving publishes. `emailed` counts the subscribers who were told; failing to tell them doesn't undo the save. */
export async function saveStatusIncident(form: IncidentForm, id?: string): Promise<{ emailed: number }> {
  const row = { ...form, body: form.body || null, published: true }
  const write = id
    ? incidents()
        .update({ ...row, acknowledged: true })
        .eq('id', id)
    : incidents().insert(row)
  const stored = unwrap(await write.select('id, status').single())
  const event = !id ? 'posted' : stored.status === 'resolved' ? 'resolved' : 'updated'
  return invokeEdgeFunction<{ emailed: number }>(
    'status-notify',
    { incident_id: stored.id, event },
    { skipLog: true },
  ).catch(() => ({ emailed: 0 }))
}

export async function deleteStatusIncident(id: string): Promise<void> {
  unwrap(await incidents().delete().eq('id', id).select('id').single())
}
