import { queryOptions } from '@tanstack/react-query'
import * as z from 'zod'
import { settings } from '@/foundation/runtime/settings'

const placeSchema = z.object({
  name: z.string().nullish(),
  display_name: z.string(),
  lat: z.coerce.number().optional(),
  lon: z.coerce.number().optional(),
  address: z.record(z.string(), z.unknown()).optional(),
  geojson: z.unknown().optional(),
})

export type Place = z.output<typeof placeSchema>

export interface PlaceSearchOptions {
  /** Also reads the places' boundaries, which may be large. */
  withOutlines?: boolean
  /** A two-letter code in lower case, to search one country only. */
  country?: string
}

const TIMEOUT_MS = 15_000

export const placesQuery = (text: string, { withOutlines, country }: PlaceSearchOptions = {}) =>
  queryOptions({
    queryKey: ['places', text, withOutlines, country],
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
        ...(withOutlines && { polygon_geojson: '1' }),
        ...(country && { countrycodes: country }),
      })
      const response = await fetch(`${settings.geocoderUrl}/search?${query}`, {
        signal: AbortSignal.timeout(TIMEOUT_MS),
      })
      if (!response.ok) throw new Error(`The place search answered ${response.status}`)
      return z.array(placeSchema).parse(await response.json())
    },
  })

const TOWN_FIELDS = ['city', 'town', 'village', 'municipality', 'county']

/** The town that a place lies in; empty if the search doesn't say. */
export const townOf = ({ address = {} }: Place): string =>
  TOWN_FIELDS.map((field) => address[field]).find((name) => typeof name === 'string') ?? ''
