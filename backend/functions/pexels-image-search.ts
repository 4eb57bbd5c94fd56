import { type EdgeFunction, Refusal, signedIn } from '../server/edge-function.ts'

export const byLink = true

const MOST = 30

interface Found {
  photos?: { id: number; photographer?: string; src: { large2x: string; medium: string } }[]
}

/** Finds pictures that anyone may use, for whoever is signed in: the key to the service has its limits. */
const searchPictures: EdgeFunction = async (call) => {
  signedIn(call)
  const { photosUrl, photosKey } = call.backend.settings
  const { q, per_page } = call.body
  if (typeof q !== 'string' || !q.trim()) throw new Refusal('invalid_request', 'Say what to look for.')
  if (!photosKey) {
    throw new Refusal('not_configured', 'The picture search is off: this program has no PHOTOS_KEY.', 503)
  }
  const count = Math.min(Math.max(Number(per_page) || 6, 1), MOST)
  const asked = new URLSearchParams({ query: q.trim(), per_page: String(count) })
  const answer = await fetch(`${photosUrl}/v1/search?${asked}`, {
    headers: { authorization: photosKey },
    signal: AbortSignal.timeout(10_000),
  }).catch(() => null)
  if (!answer?.ok) throw new Refusal('unavailable', 'The picture search does not answer just now.', 502)
  const { photos = [] }: Found = await answer.json()
  return {
    results: photos.map(({ id, photographer, src }) => ({
      id,
      url: src.large2x,
      thumbnailUrl: src.medium,
      photographer,
    })),
  }
}

export default searchPictures
