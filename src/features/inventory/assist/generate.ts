import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'

const ASSISTANT_GENERATE_PATH = '/v1/assistant/generate'

export interface AssistantPrompt {
  prompt: string
  systemPrompt: string
  model: string
  storeId: string
}

/** The model's reply, or a user-facing error. */
export type AssistantReply =
  | { text: string; refusal?: undefined; isFinal?: undefined }
  /** After a permanent error the next request would fail too. */
  | { text: null; refusal: string; isFinal: boolean }

export const UNREADABLE_REPLY = 'The assistant gave an answer that could not be read.'

/** Unauthenticated, forbidden, rate-limited or not connected. */
const FINAL_STATUSES = [401, 403, 429, 503]

const refuse = (
  refusal = 'The assistant could not answer. Please try again later.',
  isFinal = false,
): AssistantReply => ({ text: null, refusal, isFinal })

interface Answer {
  content?: { text?: unknown }[]
  error?: { message?: string }
}

/** Asks the language model once. Never throws. */
export async function generateWithAssistant(request: AssistantPrompt): Promise<AssistantReply> {
  const { prompt, systemPrompt, model, storeId } = request
  try {
    await setStoreContext(storeId)
    const { data } = await backendClient.auth.getSession()
    const token = data.session?.access_token
    if (!token || !storeId) return refuse('Please sign in again to use the assistant.', true)
    const response = await fetchFromServer(`${settings.platformApiUrl}${ASSISTANT_GENERATE_PATH}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'x-auth-token': token, 'x-store-id': storeId },
      body: JSON.stringify({ prompt, systemPrompt, model, store_id: storeId }),
    })
    const answer: Answer = await response.json()
    if (!response.ok) return refuse(answer.error?.message, FINAL_STATUSES.includes(response.status))
    const text = answer.content?.[0]?.text
    return typeof text === 'string' ? { text } : refuse()
  } catch (error) {
    console.warn('The assistant did not answer:', error)
    return refuse()
  }
}

/** Extracts the list from a model's reply, ignoring surrounding text; null if it can't be parsed. */
export function listInReply(reply: string): unknown[] | null {
  const list = reply.slice(reply.indexOf('['), reply.lastIndexOf(']') + 1)
  try {
    const value: unknown = JSON.parse(list)
    return Array.isArray(value) ? value : null
  } catch {
    return null
  }
}

/** The entries of an object in a reply; null for anything else. */
export function partsOf(value: unknown): Map<string, unknown> | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  return new Map(Object.entries(value))
}
