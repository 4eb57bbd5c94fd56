/*
 * Shows the shopper's position and radius on a button that opens the dialog for changing them.
 * Whether the dialog is open is known to this component alone, while the position and radius are
 * the same wherever it is placed.
 */
import { MapPin } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { loadOrReload } from '@/foundation/runtime/load-page'
import { formatDistance } from '@/services/online-store/coordinates'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { useShopperLocation } from './use-shopper-location'

const LocationDialog = lazy(() => loadOrReload(() => import('./location-dialog')))

/** Where the shopper sets what `useShopperLocation` and `useNearbyFilters` answer. */
export function LocationFilter({ className }: { className?: string }) {
  // This radius is not debounced, so the button's label follows the slider at once, ahead of the
  // product lists.
  const { hasLocation, placeName, radius } = useShopperLocation()
  const [isOpen, setOpen] = useState(false)
  // The dialog's code is first requested when it is opened. `Suspense` has no fallback, so until
  // it arrives nothing is added and the button stays in place.
  return (
    <div className={cn('flex flex-wrap items-center gap-2', className)}>
      <Button
        variant={hasLocation ? 'primary' : 'secondary'}
        icon={<MapPin />}
        className="rounded-full"
        onClick={() => setOpen(true)}
      >
        {hasLocation ? `Near Me ${formatDistance(radius)}` : 'Set Location'}
      </Button>
      {placeName && (
        <span className="rounded-full bg-brand-50 px-3 py-1.5 font-medium text-brand-700">{placeName}</span>
      )}
      <Suspense>{isOpen && <LocationDialog onClose={() => setOpen(false)} />}</Suspense>
    </div>
  )
}
