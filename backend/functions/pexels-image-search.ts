import { type EdgeFunction, HttpError, requireUserId } from '../server/edge-function.ts'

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
  const { photosUrl, photosKey } = call.backend.settings
  if (!photosKey) {
    throw new HttpError(
      'not_configured',
      'The image search is not connected: the setting PEXELS_KEY is missing.',
      503,
    )
  }
  const wanted = Math.min(Math.max(Math.trunc(Number(searchParams.get('per_page'))) || 6, 1), MAX_RESULTS)
  const search = new URLSearchParams({ query, per_page: String(wanted) })
  const unavailable = new HttpError(
    'unavailable',
    'The image search could not answer. Please try again later.',
    502,
  )
  const answer = await fetch(`${photosUrl}/v1/search?${search}`, {
    headers: { authorization: photosKey },
    signal: AbortSignal.timeout(TIMEOUT_MS),
  }).catch((error) => {
    console.error('The image search cannot be reached:', error)
    throw unavailable
  })
  if (!answer.ok) {
    console.error('The image search refused with status', answer.status)
    throw unavailable
  }
  const { photos } = (await answer.json()) as { photos?: Photo[] }
  return {
    results: (photos ?? []).map(({ id, photographer, src }) => ({
      id,
      url: src.large2x ?? src.original,
      thumbnailUrl: src.medium,
      photographer,
    })),
  }
}

export default searchPhotos
