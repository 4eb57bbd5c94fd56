/*
 * Lets the shopper detect a position, choose a city, clear the position and set the search radius.
 * Each control writes straight to the state shared through `useShopperLocation`, so the rest of
 * the storefront reacts while the dialog is still open. Nothing is held back as a draft.
 */
import { LocateFixed, X } from 'lucide-react'
import { formatDistance } from '@/services/online-store/coordinates'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { CityChoice } from './city-choice'
import { useShopperLocation } from './use-shopper-location'

/**
 * The footer's button and the dialog's own closing both call `onClose` and nothing else: neither
 * saves or undoes a change. The button is disabled until there is a position.
 */
export default function LocationDialog({ onClose }: { onClose: () => void }) {
  // One call serves the whole dialog on purpose. Position and radius are shared, but `isLoading`
  // and `error` belong to the call that started the detection, so a second call would not see
  // them.
  const shopper = useShopperLocation()
  const { location, placeName, radius } = shopper
  // Four decimals are for display only; the stored position keeps its full precision. The slider
  // runs from 50 to 50,000 metres in steps of 50, which puts its middle at 25,025 and so the '25
  // km' label under the centre. Dragging it updates the radius at each change, and
  // `useNearbyFilters` is what keeps that from becoming a request each time.
  return (
    <Dialog
      title="Find Stores Near You"
      description="Set your location to discover nearby stores"
      onClose={onClose}
      closeLabel="Close location filter"
      bodyClassName="space-y-4"
      footer={
        <Button variant="primary" size="lg" className="w-full" disabled={!location} onClick={onClose}>
          Apply Location Filter
        </Button>
      }
    >
      {location && (
        <Notice
          tone="success"
          title="Location Set"
          action={<IconButton label="Clear location" icon={<X />} onClick={shopper.clearLocation} />}
        >
          {location.latitude.toFixed(4)}, {location.longitude.toFixed(4)} · {placeName}
        </Notice>
      )}
      <Button
        data-autofocus
        icon={<LocateFixed />}
        busy={shopper.isLoading}
        onClick={shopper.detectLocation}
        className="h-auto w-full justify-start gap-3 py-3 text-left"
      >
        <span>
          {shopper.isLoading ? 'Detecting Location...' : 'Use My Current Location'}
          <span className="block font-normal text-ink-faint text-xs">Automatically detect using GPS</span>
        </span>
      </Button>
      {shopper.error && <Notice tone="danger">{shopper.error}</Notice>}
      <CityChoice chosen={placeName} onChoose={shopper.setLocation} />
      <div>
        <p className="flex justify-between font-medium">
          Search Radius <span className="tabular-nums">{formatDistance(radius)}</span>
        </p>
        <input
          type="range"
          aria-label="Search radius"
          aria-valuetext={formatDistance(radius)}
          min={50}
          max={50_000}
          step={50}
          value={radius}
          onChange={({ target }) => shopper.setRadius(target.valueAsNumber)}
          className="focus-ring tap-height mt-2 w-full accent-brand-600"
        />
        <p aria-hidden="true" className="flex justify-between text-ink-faint text-xs">
          <span>50 m</span>
          <span>25 km</span>
          <span>50 km</span>
        </p>
      </div>
    </Dialog>
  )
}
