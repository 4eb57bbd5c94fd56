/*
 * Looks up places by name as the user types and hands the chosen one to the parent through
 * `onPick`. Typed text is trimmed and debounced before it reaches the query, and the results show
 * as a list of buttons until one is picked. Each result says whether its geometry can be read as a
 * zone shape, so the user knows before picking whether drawing by hand will be needed.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { readZoneShape } from '@/services/online-store/zone-shapes'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { type Place, placesQuery } from './places-service'

export function PlaceSearch({ onPick }: { onPick: (place: Place) => void }) {
  const [text, setText] = useState('')
  // While a place is picked, its full name replaces the typed text in the box and the result list
  // stays hidden. `text` itself is left as it was, so picking starts no new search.
  const [picked, setPicked] = useState<Place | null>(null)
  // The query key changes once typing has paused for 500 ms, so a word typed quickly costs one
  // request, not one for each letter. Trimming makes "York" and "York " the same search.
  const { data: places, isFetching, isError } = useQuery(placesQuery(useDebouncedValue(text.trim(), 500)))

  return (
    <div className="flex flex-col gap-2">
      <Field
        label="Search for Geographic Area (Recommended)"
        hint="Search for countries, states, cities, or neighborhoods to load their boundaries automatically"
        error={isError && 'Failed to search for places. You can still draw the zone on the map.'}
      >
        <Input
          placeholder="e.g., California, New York City, Brooklyn, London..."
          value={picked?.display_name ?? text}
          trailing={isFetching && <Spinner />}
          onValueChange={(typed) => {
            // Dropping the pick first gives the box back to `text`; otherwise it would go on
            // showing the picked name and typing would seem to do nothing.
            setPicked(null)
            setText(typed)
          }}
          // Enter would save the zone.
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      </Field>
      {!picked && places && (
        <ul
          aria-label="Places"
          className="max-h-52 divide-y divide-line-soft overflow-y-auto rounded-lg border border-line text-sm"
        >
          {places.length === 0 && <li className="px-3 py-2 text-ink-soft">No places found</li>}
          {places.map((place, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two places may share a name, and the list is never reordered
            <li key={at}>
              <button
                type="button"
                className="focus-ring-inside flex w-full flex-col px-3 py-2 text-left hover:bg-canvas"
                onClick={() => {
                  setPicked(place)
                  onPick(place)
                }}
              >
                <span className="font-medium">{place.name || place.display_name}</span>
                <span className="text-ink-soft text-xs">{place.display_name}</span>
                {readZoneShape(place.geojson) ? (
                  <span className="text-success-ink text-xs">✓ Has boundary</span>
                ) : (
                  <span className="text-warning-ink text-xs">⚠ No boundary (manual draw required)</span>
                )}
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
