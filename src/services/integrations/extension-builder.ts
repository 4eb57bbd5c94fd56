/*
 * Asks the platform's assistant to turn a description into an extension draft. The request needs a
 * store context and a signed-in session first, then runs against a time limit. The reply is sorted
 * into three outcomes: a draft, words for a description that was nothing to build, or a thrown
 * error whose message can be shown.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'
import type { ExtensionDraft } from './extension-catalogue'

const BUILD_TIMEOUT_MS = 60_000

export interface ExtensionBuildRequest {
  description: string
  kind?: string
  tier?: string
  execution?: string
  provides?: string
  /** The draft to refine. */
  previous?: ExtensionDraft
  /** Looks up the outside provider's documentation. */
  search?: boolean
}

export interface ExtensionBuildResult {
  extension: ExtensionDraft
  notes?: string
  test_plan?: {
    expect: string
    needs_sandbox_key?: boolean
    payment_returns_checkout_url?: boolean
    sample_input?: unknown
  }
  grounding_used?: { doc: string; heading: string }[]
}

/** A draft, or words where the description was nothing to build. */
export type BuildAnswer =
  { data: ExtensionBuildResult; reply?: undefined } | { data?: undefined; reply: string }

export async function buildExtension(storeId: string, request: ExtensionBuildRequest): Promise<BuildAnswer> {
  // Trimmed before the check, so a description of blanks is refused without a call; the trimmed
  // text also replaces the original in the request body, because it is spread last.
  const description = request.description.trim()
  if (!description) throw new Error('A description is required.')
  await setStoreContext(storeId)
  const token = (await backendClient.auth.getSession()).data.session?.access_token
  if (!token) throw new Error('Your session has expired. Please sign in again.')
  // The signal is what tells a timeout apart from other failures later on.
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), BUILD_TIMEOUT_MS)
  const response = await fetchFromServer(`${settings.platformApiUrl}/v1/assistant/build-extension`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'x-auth-token': token, 'x-store-id': storeId },
    body: JSON.stringify({ store_id: storeId, ...request, description }),
    signal: abort.signal,
  })
    .catch((error: unknown) => {
      // Only the timer aborts this signal, so any other failure is passed on unchanged.
      if (!abort.signal.aborted) throw error
      throw new Error(
        'The build took too long and was cancelled. Please try again — if it keeps happening, simplify the description.',
      )
    })
    .finally(() => clearTimeout(timer))
  // A body that isn't JSON becomes null, so a bare 502 page still ends as "Build failed (502)."
  const body = await response.json().catch(() => null)
  if (!response.ok) throw new Error(body?.error?.message || `Build failed (${response.status}).`)
  // Must come before the check for an extension, since such an answer is a normal reply and need
  // not carry one.
  if (body?.not_a_build)
    return { reply: String(body.reply || "Describe an integration you'd like to build.") }
  if (!body?.extension) throw new Error('The AI Builder is temporarily unavailable.')
  return { data: body }
}
