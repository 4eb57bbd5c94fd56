/*
 * Asks a backend function for at most one small page of pictures that match a trimmed query, and
 * gives back an empty list when the answer has no results.
 */
import { FunctionsHttpError } from '@supabase/functions-js'
import { backendClient } from '@/foundation/backend-client'

const SHOWN = 6

export interface StockPhotoResult {
  id: string | number
  /** The whole picture. */
  url: string
  thumbnailUrl?: string
  photographer?: string
}

/** Pictures that anyone may use, by what they show. */
export async function searchStockPhotos(query: string): Promise<StockPhotoResult[]> {
  const asked = new URLSearchParams({ q: query.trim(), per_page: String(SHOWN) })
  const { data, error } = await backendClient.functions.invoke<{ results?: StockPhotoResult[] }>(
    `pexels-image-search?${asked}`,
    { method: 'GET' },
  )
  // The body of an HTTP error goes to the console, and the caller gets a general message. Other
  // failures are thrown on unchanged.
  if (error instanceof FunctionsHttpError) {
    console.error('Image search error:', await error.context.text())
    throw new Error('Failed to fetch images')
  }
  if (error) throw error
  return data?.results ?? []
}
