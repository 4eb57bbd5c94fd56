/*
 * A search field that lists matching places below it and hands the picked one to its caller. What
 * is typed goes, trimmed and debounced, into a query whose results fill the list. Picking a place
 * hides the list and shows that place's full name in the field, until typing clears the pick and
 * searches again.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { type Place, type PlaceSearchOptions, placesQuery } from '@/services/online-store/places-service'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { useDebouncedValue } from '@/ui/use-debounced-value'

interface PlaceSearchProps extends PlaceSearchOptions {
  label: string
  hint: string
  placeholder: string
  /** What to do instead when the search doesn't answer. */
  failure: string
  /** A line below each place found. */
  note?: (place: Place) => ReactNode
  /**
   * Runs on each pick, but not when later typing clears the pick, so the caller isn't told of
   * that.
   */
  onPick: (place: Place) => void
}

/**
 * The props that aren't named here are the search options, and they go to the query unchanged.
 */
export function PlaceSearch({
  label,
  hint,
  placeholder,
  failure,
  note,
  onPick,
  ...options
}: PlaceSearchProps) {
  const [text, setText] = useState('')
  const [pickedPlace, setPickedPlace] = useState<Place | null>(null)
  // Trimming comes before the delay, so a space typed after a word leaves the query as it is.
  const {
    data: places,
    isFetching,
    isError,
  } = useQuery(placesQuery(useDebouncedValue(text.trim(), 500), options))

  return (
    <div className="flex flex-col gap-2">
      <Field label={label} hint={hint} error={isError && failure}>
        <Input
          placeholder={placeholder}
          value={pickedPlace?.display_name ?? text}
          trailing={isFetching && <Spinner />}
          onValueChange={(typed) => {
            // The field may have been showing the picked name, so the typed value is that name as
            // edited. Without this reset the pick would go on covering the new text.
            setPickedPlace(null)
            setText(typed)
          }}
          // Enter would submit the form around it.
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      </Field>
      {!pickedPlace && places && (
        <ul
          aria-label="Places"
          className="max-h-52 divide-y divide-line-soft overflow-y-auto rounded-lg border border-line bg-surface text-sm"
        >
          {places.length === 0 && <li className="px-3 py-2 text-ink-soft">No places found</li>}
          {places.map((place, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two places may share a name, and the list is never reordered
            <li key={at}>
              <button
                type="button"
                className="focus-ring-inside flex w-full flex-col px-3 py-2 text-left hover:bg-canvas"
                onClick={() => {
                  // The typed text stays as it was, so a pick starts no new search.
                  setPickedPlace(place)
                  onPick(place)
                }}
              >
                <span className="font-medium">{place.name || place.display_name}</span>
                <span className="text-ink-soft text-xs">{place.display_name}</span>
                {note?.(place)}
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
