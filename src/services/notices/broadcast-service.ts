import { keepPreviousData, queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'

// Throughout, a null agency means the operators' own notices.

export async function listBroadcasts(agencyId: string | null = null, limit = 50) {
  return unwrap(await backendClient.rpc('broadcast_list', { p_agency_id: agencyId, p_limit: limit }))
}

export type Broadcast = Awaited<ReturnType<typeof listBroadcasts>>[number]

export const broadcastsQuery = (agencyId: string | null) =>
  queryOptions({
    queryKey: ['broadcasts', agencyId],
    queryFn: () => listBroadcasts(agencyId),
    staleTime: 0,
    refetchInterval: ({ state }) => state.data?.some(({ status }) => status === 'sending') === true && 3000,
  })

export async function countBroadcastAudience(agencyId: string | null, audience: string): Promise<number> {
  const parameters = { p_agency_id: agencyId, p_audience: audience, p_filter: {} }
  return unwrap(await backendClient.rpc('broadcast_audience_count', parameters)) ?? 0
}

export const broadcastAudienceQuery = (agencyId: string | null, audience: string) =>
  queryOptions({
    queryKey: ['broadcast-audience', agencyId, audience],
    queryFn: () => countBroadcastAudience(agencyId, audience),
    gcTime: 0,
    placeholderData: keepPreviousData,
  })

export interface BroadcastDraft {
  agencyId: string | null
  preset: string
  audience: string
  subject: string
  body: string
  typeLabel?: string | null
  /** The draft to change; without one a new draft is made. */
  id?: string
  /** The id of a new draft, which is made once however often it is sent. */
  newId?: string
}

export async function saveBroadcast(draft: BroadcastDraft): Promise<string> {
  return unwrap(
    await backendClient.rpc('broadcast_save', {
      p_agency_id: draft.agencyId,
      p_preset: draft.preset,
      p_audience: draft.audience,
      p_subject: draft.subject,
      p_body: draft.body,
      p_type_label: draft.typeLabel ?? null,
      p_filter: {},
      p_id: draft.id ?? null,
      p_new_id: draft.newId,
    }),
  )
}

export interface BroadcastOutcome {
  recipientCount: number
  sent: number
  failed: number
}

/** Recipients that are neither `sent` nor `failed` are still being mailed in the background. */
export async function sendBroadcast(
  broadcastId: string,
  agencyId: string | null,
  otpCode: string,
): Promise<BroadcastOutcome> {
  const { recipient_count: recipientCount } = unwrap(
    await backendClient.rpc('broadcast_begin_send', {
      p_id: broadcastId,
      p_agency_id: agencyId,
      p_otp_code: otpCode,
    }),
  )
  const noDeliveries = { sent: 0, failed: 0 }
  if (recipientCount === 0) return { recipientCount, ...noDeliveries }
  // The delivery is queued by now: calling this a failure would have the sender send it a second time.
  const { sent, failed } = await invokeEdgeFunction<typeof noDeliveries>('send-broadcast', {
    broadcast_id: broadcastId,
  }).catch(() => noDeliveries)
  return { recipientCount, sent, failed }
}
