/*
 * Sends a question to the assistant's endpoint with the session's token and turns whatever comes
 * back into one reply for the chat. A token close to its expiry is renewed before the request, and
 * a 401 leads to one more renewal and a second try. Failures end as messages marked as errors, so
 * a caller has a single path to handle.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import type { AssistantChartSpec } from '@/services/assistant/assistant-conversations'
import { ASSISTANT_ASK_ENDPOINT } from '@/services/assistant/assistant-panel'

export interface AssistantBanner {
  slot: 'desktop' | 'mobile'
  url: string
}

export interface AssistantMessage {
  id: string
  role: string
  content: string
  /** A failure text of the client's own, which is never sent back. */
  error?: boolean
  citations?: unknown
  charts?: AssistantChartSpec[] | null
  banners?: AssistantBanner[]
}

export interface AssistantAskRequest {
  question: string
  store_id: string
  recentTurns: Pick<AssistantMessage, 'role' | 'content'>[]
  conversation_id: string | null
}

interface AssistantAnswer extends Pick<AssistantMessage, 'citations' | 'charts'> {
  answer?: string
  conversation_id?: string
  actions?: { banners?: AssistantBanner[] }[]
  error?: { message?: string }
}

interface Reply {
  message: Omit<AssistantMessage, 'id' | 'role'>
  conversationId?: string
  /** The assistant made or changed something in the store. */
  hasActed?: boolean
}

const RENEW_WITHIN_SECONDS = 60

const renewedToken = async () => (await backendClient.auth.refreshSession()).data.session?.access_token

async function currentToken(): Promise<string | undefined> {
  const { session } = (await backendClient.auth.getSession()).data
  // A session without an expiry time counts as lasting forever, so its token is used as it is. One
  // with 45 seconds left is renewed first.
  const secondsLeft = (session?.expires_at ?? Number.POSITIVE_INFINITY) - Date.now() / 1000
  if (session?.access_token && secondsLeft >= RENEW_WITHIN_SECONDS) return session.access_token
  // If the renewal yields no token, the old one is still tried, since it may have a few seconds
  // left.
  return (await renewedToken()) ?? session?.access_token
}

async function send(request: AssistantAskRequest): Promise<Response> {
  const post = (token: string) =>
    fetchFromServer(ASSISTANT_ASK_ENDPOINT, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'x-auth-token': token, 'x-store-id': request.store_id },
      body: JSON.stringify(request),
    })
  const token = await currentToken()
  if (!token) throw new Error('There is no session')
  const response = await post(token)
  // There is one retry only: a second 401 is returned as it is, and `askAssistant` words it as an
  // expired session.
  const renewed = response.status === 401 && (await renewedToken())
  return renewed ? post(renewed) : response
}

export const failedReply = (content: string): Reply => ({ message: { content, error: true } })

/** Never throws: a failure is a message too. */
export async function askAssistant(request: AssistantAskRequest): Promise<Reply> {
  try {
    const response = await send(request)
    if (response.status === 401)
      return failedReply('Your session has expired. Please refresh the page or sign in again, then ask me.')
    // A body that is not JSON becomes null and gets the general failure text below, not the one
    // about reaching the assistant.
    const body: AssistantAnswer | null = await response.json().catch(() => null)
    // An empty answer counts as a failure too, even with a status of 200.
    if (!response.ok || !body?.answer)
      return failedReply(body?.error?.message || "I couldn't answer that just now. Please try again.")
    const { answer: content, citations, charts } = body
    // An action without banners adds nothing to show but still counts towards `hasActed`.
    const actions = Array.isArray(body.actions) ? body.actions : []
    return {
      message: { content, citations, charts, banners: actions.flatMap(({ banners = [] }) => banners) },
      conversationId: body.conversation_id,
      hasActed: actions.length > 0,
    }
  } catch {
    return failedReply('Something went wrong reaching the assistant. Please try again.')
  }
}
