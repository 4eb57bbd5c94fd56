/*
 * Asks a backend function for photos by GET and gives an empty list when the answer holds no
 * results.
 */
import { FunctionsHttpError } from '@supabase/functions-js'
import { backendClient } from '@/foundation/backend/backend-client'

export interface StockPhotoResult {
  id: string | number
  url: string
  thumbnailUrl?: string
  photographer?: string
}

/** Six stock photos that fit a few words. */
export async function searchStockPhotos(query: string): Promise<StockPhotoResult[]> {
  const search = new URLSearchParams({ q: query.trim(), per_page: '6' })
  const { data, error } = await backendClient.functions.invoke<{ results?: StockPhotoResult[] }>(
    `pexels-image-search?${search}`,
    { method: 'GET' },
  )
  if (!error) return data?.results ?? []
  // For a status outside 2xx the error carries the HTTP response as its context, so the function's
  // own reason is read from the body.
  const reason = error instanceof FunctionsHttpError ? await error.context.text() : error
  console.error('Image search error:', reason)
  // Trying again would not help.
  const isOff = String(reason).includes('not_configured')
  throw new Error(`Failed to fetch images${isOff ? ': the image search is not set up here.' : ''}`)
}
