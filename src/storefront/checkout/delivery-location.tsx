/*
 * Lets the shopper say where to deliver in one of three ways: a search for an area or street, a
 * choice of city, or the position of the device. Each way builds the same kind of place and hands
 * it to the parent through one callback. The parent owns the place and passes it back to be shown,
 * so the only state here is that of the detection and a counter that resets the search.
 */
import { LocateFixed, MapPin } from 'lucide-react'
import { useReducer } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { townOf } from '@/services/online-store/places-service'
import { PlaceSearch } from '@/shared/places/place-search'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { toastError } from '@/ui/toast'
import { CityChoice } from '../location/city-choice'
import { type DeliveryPlace, placeInCity } from './checkout-rules'

/**
 * Turns the browser's callbacks into a promise, so that the mutation can track it. It gives up
 * after 10 seconds and accepts no cached position. The city stays empty, because coordinates alone
 * don't name one.
 */
const detectLocation = () =>
  new Promise<DeliveryPlace>((resolve, reject) => {
    // A throw inside a promise's executor rejects the promise, so a browser without this feature
    // ends up in the same error handling as a refused permission.
    if (!navigator.geolocation) throw new Error('Geolocation is not supported by your browser')
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) =>
        resolve({ latitude, longitude, source: 'gps', name: 'your current location', city: '' }),
      ({ message }) => reject(new Error(message || 'Failed to detect location')),
      { enableHighAccuracy: true, timeout: 10_000, maximumAge: 0 },
    )
  })

interface DeliveryLocationProps {
  /**
   * Null until a place is known from the shopper's choice or from the header.
   */
  place: DeliveryPlace | null
  onChange: (place: DeliveryPlace) => void
  /**
   * Only adds a line of text: a place can still be changed while the fee is being worked out.
   */
  isCalculating: boolean
}

/**
 * The error of a failed detection stays on the page only while there is no place at all. With one
 * already set, the toast is enough.
 */
export function DeliveryLocation({ place, onChange, isCalculating }: DeliveryLocationProps) {
  const detect = useAppMutation({
    mutationFn: detectLocation,
    onSuccess: onChange,
    successToast: {
      title: 'Location Detected',
      description: 'Your delivery location has been set successfully.',
    },
    errorToast: false,
    // Replaces the standard error toast, which is switched off above, with one that points to the
    // other ways.
    onError: () => toastError('Location Error', 'Could not detect your location. Please enter manually.'),
  })
  // Choosing a city empties the search, which would show another place.
  const [citiesChosen, countCity] = useReducer((count: number) => count + 1, 0)
  // A place counts as a city if its name is that of its city. Nairobi in Nairobi does, and so does
  // a search result named after its own town. Westlands in Nairobi doesn't, nor does a detected
  // position, whose city is empty.
  const isCity = place !== null && place.name === place.city
  return (
    <div className="flex flex-col gap-4 rounded-xl bg-canvas p-4 text-sm">
      <h3 className="font-semibold text-base text-ink">Delivery Location</h3>
      {place ? (
        <div className="flex gap-2.5 text-ink-soft">
          <MapPin aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-brand-600" />
          <div>
            <p className="font-medium text-ink">Delivery to {place.name}</p>
            {isCity && (
              <p>
                Distances count from the centre of {place.name}. Search for your area or street below, so that
                the fee, and which stores deliver, are right for your door.
              </p>
            )}
            {isCalculating && <p role="status">Calculating delivery fees...</p>}
          </div>
        </div>
      ) : (
        <p className="text-ink-soft">
          We need your location to calculate accurate delivery fees from each store.
        </p>
      )}
      <PlaceSearch
        key={citiesChosen}
        country="ke"
        label="Area, street or building"
        hint="You enter the full address in the next step."
        placeholder="Westlands, Nairobi"
        failure="The search doesn't answer. Choose the nearest city instead."
        onPick={({ lat, lon, ...found }) => {
          // Compares with undefined because 0 is a valid latitude: the equator runs through Kenya,
          // and a plain truth check would drop places on it.
          if (lat === undefined || lon === undefined) return
          // Falls back to the longer display name if the result has no name or an empty one.
          const name = found.name || found.display_name
          onChange({ latitude: lat, longitude: lon, source: 'manual', name, city: townOf(found) })
        }}
      />
      <CityChoice
        className="sm:grid-cols-3"
        chosen={isCity ? place.name : null}
        onChoose={(position, name) => {
          // Goes through the shared helper, so that the result is a full place like those of the
          // other two ways.
          onChange(placeInCity({ name, position }))
          countCity()
        }}
      />
      <Button
        icon={<LocateFixed />}
        className="self-start"
        busy={detect.isPending}
        onClick={() => detect.mutate()}
      >
        {detect.isPending ? 'Detecting...' : 'Detect My Location'}
      </Button>
      {detect.error && !place && (
        <Notice tone="danger" title={detect.error.message}>
          Please ensure location permissions are enabled in your browser.
        </Notice>
      )}
    </div>
  )
}
