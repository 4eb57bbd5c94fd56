/*
 * Describes the geocoder search as a query that is cached by its text for the whole session and
 * stays idle below three characters.
 */
import { queryOptions } from '@tanstack/react-query'
import * as z from 'zod'
import { settings } from '@/foundation/runtime/settings'

const placeSchema = z.object({
  name: z.string().nullish(),
  display_name: z.string(),
  geojson: z.unknown().optional(),
})

export type Place = z.output<typeof placeSchema>

const TIMEOUT_MS = 15_000

export const placesQuery = (text: string) =>
  queryOptions({
    queryKey: ['places', text],
    enabled: text.length >= 3,
    // Public geocoders ask their users not to repeat a search.
    retry: false,
    staleTime: Number.POSITIVE_INFINITY,
    queryFn: async (): Promise<Place[]> => {
      const query = new URLSearchParams({
        q: text,
        format: 'json',
        limit: '8',
        addressdetails: '1',
        polygon_geojson: '1',
      })
      const response = await fetch(`${settings.geocoderUrl}/search?${query}`, {
        signal: AbortSignal.timeout(TIMEOUT_MS),
      })
      // `fetch` resolves on 4xx and 5xx answers too, so without this an error body would go on to
      // the parser.
      if (!response.ok) throw new Error(`The place search answered ${response.status}`)
      // One malformed entry rejects the whole answer, which then surfaces as a query error.
      return z.array(placeSchema).parse(await response.json())
    },
  })
