/*
 * Talks to the server for the consent page: it loads the request behind a link, posts the approval
 * and fetches the agency's mark. Both calls to the authorize address go through `answerOf`, which
 * turns each failure into an error whose message can be shown to the merchant as it is.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'
import type { ConnectAuthorizeRequest } from '@/services/connect/protocol'

export type ConsentLink = Record<'client_id' | 'redirect_uri' | 'scope' | 'state', string>

const AUTHORIZE = `${settings.platformApiUrl}/v1/connect/authorize`
const APPROVAL_FAILED = 'Authorization failed. Please try again.'

async function answerOf<Answer>(
  request: Promise<Response>,
  refused: string,
  unreachable: string,
): Promise<Answer> {
  const fail = (): never => {
    throw new Error(unreachable)
  }
  const response = await request.catch(fail)
  // Parsed before the status is checked, because a refusal carries its message in the body. A body
  // that isn't JSON counts as unreachable, even with a 2xx status.
  const answer = await response.json().catch(fail)
  if (!response.ok) throw new Error(answer?.error?.message || refused)
  return answer
}

async function loadRequest(link: ConsentLink): Promise<ConnectAuthorizeRequest> {
  // Rejects before any request is made.
  if (!link.client_id) throw new Error('Missing client_id parameter.')
  // Values are encoded one by one, so the spaces between scopes become `%20`.
  const query = Object.entries(link).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return answerOf(
    fetchFromServer(`${AUTHORIZE}?${query.join('&')}`),
    'Invalid authorization request.',
    'Unable to load authorization request. Please try again.',
  )
}

/** Loaded once, so that what the merchant is reading doesn't change under them. */
export const authorizeRequestQuery = (link: ConsentLink) =>
  queryOptions({
    queryKey: ['connect-request', link],
    queryFn: () => loadRequest(link),
    retry: false,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })

/** Returns the application's address that carries the code. */
export async function approveRequest(
  approval: ConsentLink & { store_id: string; environment?: string },
): Promise<string> {
  // Read at the moment of approval, since the merchant may have spent a while on the page.
  const token = (await backendClient.auth.getSession()).data.session?.access_token ?? ''
  const request = fetchFromServer(AUTHORIZE, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(approval),
  })
  return (await answerOf<{ redirect_to: string }>(request, APPROVAL_FAILED, APPROVAL_FAILED)).redirect_to
}

export const agencyMarkQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'agency-mark'],
    queryFn: async () => unwrap(await backendClient.rpc('connect_agency_mark', { p_store_id: storeId })),
  })
