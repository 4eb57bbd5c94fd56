/*
 * Looks up stock photos at an outside provider and reduces its answer to the few fields that a
 * picture chooser needs. The caller's sign-in, the search words and the provider's key are checked
 * in that order, and only then does a request go out.
 */
import { type EdgeFunction, HttpError, requireUserId } from '../server/edge-function.ts'
import { MissingSetting } from '../server/missing-setting.ts'
import { callProvider } from '../server/providers/call-provider.ts'
import { withoutReason } from '../server/providers/provider-error.ts'

interface Photo {
  id: number
  photographer?: string
  src: { large2x?: string; original: string; medium?: string }
}

const MAX_RESULTS = 80
const TIMEOUT_MS = 15_000

export const byLink = true

/** Stock photos for a product, by a few words: ?q=green+tea&per_page=6 */
const searchPhotos: EdgeFunction = async (call) => {
  requireUserId(call)
  const { searchParams } = new URL(call.request.url)
  const query = searchParams.get('q')?.trim()
  if (!query) throw new HttpError('invalid_request', 'Say what the picture should show.')
  const { photosKey } = call.backend.settings
  if (!photosKey) {
    throw new MissingSetting('not_configured', 'The image search is not connected.', ['PEXELS_KEY'], 503)
  }
  // Missing, zero or unreadable counts are falsy after `Number` and `Math.trunc`, so they become
  // 6. Others are clamped: -3 gives 1, 6.9 gives 6 and 500 gives 80.
  const resultCount = Math.min(
    Math.max(Math.trunc(Number(searchParams.get('per_page'))) || 6, 1),
    MAX_RESULTS,
  )
  const answer = await callProvider<{ photos?: Photo[] } | null>(call.backend, 'pexels', '/v1/search', {
    query: { query, per_page: String(resultCount) },
    headers: { authorization: photosKey },
    timeoutMs: TIMEOUT_MS,
  }).catch(withoutReason('The image search could not answer. Please try again later.'))
  // An empty answer, or one without `photos`, gives an empty list rather than an error.
  return {
    results: (answer?.photos ?? []).map(({ id, photographer, src }) => ({
      id,
      url: src.large2x ?? src.original,
      thumbnailUrl: src.medium,
      photographer,
    })),
  }
}

export default searchPhotos
