/*
 * Lets a merchant set where the store is, how customers receive orders and how far it delivers.
 * The stored location loads first and seeds a form; typing, pasting a coordinate pair or detecting
 * the position all write into that form, and nothing reaches the server until it is submitted.
 * Each way of entering a point also records its source, so the two coordinates and the source must
 * change together. The pricing sections stand outside the form, so its save bar does not cover
 * them, and they appear as soon as delivery is switched on, even before saving.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, LocateFixed } from 'lucide-react'
import { type ClipboardEvent, type ReactNode, useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  LocationService,
  type StoreLocation,
  storeLocationQuery,
} from '@/services/online-store/location-service'
import { NumberField, SwitchField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { requiredNumber } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { toastError } from '@/ui/toast'
import { DeliveryGuidance } from './delivery-guidance'
import { DeliveryPricingTiers } from './delivery-pricing-tiers'
import { DeliveryZonesManager } from './delivery-zones-manager'

/**
 * The keys of `SOURCES` must match these values, since the badge looks its label up by the form's
 * current source.
 */
const SOURCE = z.enum(['gps', 'manual', 'geocoded'])
const SOURCES = { gps: 'GPS Detected', manual: 'Manually Entered', geocoded: 'Address Geocoded' }

/**
 * Builds the check for one coordinate, with the same message for a missing number and one out of
 * range. The limits themselves are allowed: with a limit of 90, both -90 and 90 pass, while 90.5
 * fails with "Latitude must be between -90 and 90".
 */
function degrees(name: string, limit: number) {
  const message = `${name} must be between -${limit} and ${limit}`
  return requiredNumber(message, z.number().min(-limit, message).max(limit, message))
}

const schema = z.object({
  latitude: degrees('Latitude', 90),
  longitude: degrees('Longitude', 180),
  delivery_radius_meters: z.number(),
  location_source: SOURCE,
  allow_delivery: z.boolean(),
  allow_pickup: z.boolean(),
})

/**
 * Turns an empty result into an error, so the mutation takes its failure path and shows the toast.
 * Otherwise `onSuccess` would try to destructure a missing position.
 */
async function detectLocation() {
  const position = await LocationService.getUserLocation()
  if (!position) throw new Error('The position is not available')
  return position
}

/**
 * The form is rendered from inside `QueryState`, so it mounts with a loaded location and needs no
 * handling for a pending or failed query.
 */
export function StoreLocationSettings() {
  const query = useQuery(storeLocationQuery(useStoreId()))
  return (
    <QueryState
      query={query}
      loading={<FormSkeleton fields={6} />}
      errorTitle="Failed to load location settings"
    >
      {(stored) => <LocationForm stored={stored} />}
    </QueryState>
  )
}

/**
 * A card whose title is a button that folds its content away. Folding unmounts the children
 * instead of hiding them, so any state they hold, such as an open dialog with a half-filled draft,
 * is lost and starts anew when the section is opened again.
 */
function Section({
  title,
  description,
  children,
}: {
  title: string
  description: string
  children: ReactNode
}) {
  const [isOpen, setIsOpen] = useState(true)
  const toggle = (
    <button
      type="button"
      aria-expanded={isOpen}
      className="focus-ring tap-height flex items-center gap-2 rounded-sm"
      onClick={() => setIsOpen(!isOpen)}
    >
      {title}
      <ChevronDown aria-hidden="true" className={cn('size-4 text-ink-soft', isOpen && 'rotate-180')} />
    </button>
  )
  return (
    <Card title={toggle} description={description}>
      {isOpen && children}
    </Card>
  )
}

function LocationForm({ stored }: { stored: StoreLocation }) {
  const timeZone = useStoreTimezone()
  const { store } = useCurrentStore()
  // The service function is passed as it is, so it has to accept the store id first and the
  // changed fields second.
  const save = useStoreMutation({
    mutationFn: LocationService.updateStoreLocation,
    invalidates: [['store-location']],
    successToast: 'Location settings saved successfully',
    errorToast: 'Failed to save location settings',
  })
  // The fallbacks differ on purpose of the value: `||` turns a stored radius of 0 as well as null
  // into 5000 metres, while `??` keeps a stored `false` for delivery or pickup and fills in `true`
  // just for a missing one. A missing source counts as manual, and an unknown one makes
  // `SOURCE.parse` throw.
  const form = useZodForm({
    schema,
    values: {
      latitude: stored.latitude,
      longitude: stored.longitude,
      delivery_radius_meters: stored.delivery_radius_meters || 5000,
      location_source: SOURCE.parse(stored.location_source ?? 'manual'),
      allow_delivery: stored.allow_delivery ?? true,
      allow_pickup: stored.allow_pickup ?? true,
    },
    onSubmit: (values): Promise<unknown> => {
      const { latitude, longitude, location_source } = values
      // Sends the edited fields instead of the whole form. Changing the latitude alone sends
      // latitude, longitude and source; changing the radius alone leaves `point` false, and
      // spreading false adds nothing, so the stored point is not touched.
      const edited = form.edited(values)
      // The point goes as a whole, or a colleague's correction of it would be undone.
      const point = (edited.latitude ?? edited.longitude ?? edited.location_source) !== undefined && {
        latitude,
        longitude,
        location_source,
      }
      return save.mutateAsync({ ...edited, ...point })
    },
  })
  // `setValue` leaves a field's dirty state alone unless asked, so the changes made from code here
  // pass this along to count as edits.
  const edit = { shouldDirty: true }
  // Writes a complete point from GPS or the clipboard. Rounding to six decimals matches the
  // precision of the number boxes: 40.71277649 becomes 40.712776. Old errors are cleared because
  // they refer to the values being replaced. The range is not checked here but by the schema.
  function setPoint(latitude: number, longitude: number, source: 'gps' | 'manual') {
    form.clearErrors()
    form.setValue('latitude', Number(latitude.toFixed(6)), edit)
    form.setValue('longitude', Number(longitude.toFixed(6)), edit)
    form.setValue('location_source', source, edit)
  }
  /** Maps copy both coordinates in one piece, which neither box can hold. */
  function pastePoint(event: ClipboardEvent) {
    // Matches exactly two decimal numbers with a comma between them, such as "40.712776,
    // -74.005974". Both need a decimal point, so "40, -74" does not match; that and a single
    // number fall through to the browser's normal paste.
    const point = /^\s*(-?\d+\.\d+),\s*(-?\d+\.\d+)\s*$/.exec(event.clipboardData.getData('text'))
    if (!point) return
    // Without this, the browser would also insert the raw text into the focused box after both
    // values have been set.
    event.preventDefault()
    setPoint(Number(point[1]), Number(point[2]), 'manual')
  }
  const detect = useAppMutation({
    mutationFn: detectLocation,
    // Detection fills in the form and no more; the merchant still has to save the point.
    onSuccess: ({ latitude, longitude }) => setPoint(latitude, longitude, 'gps'),
    successToast: 'Location detected successfully',
    errorToast: { title: 'Could not detect location. Please enable location services.' },
  })

  const { latitude, longitude, location_source, delivery_radius_meters, allow_delivery } = form.watch()
  // Compared with null and not by truthiness, because 0 is a real coordinate: a store on the
  // equator has latitude 0.
  const hasPoint = latitude !== null && longitude !== null
  const updatedAt = stored.location_updated_at
  // Props shared by both coordinate boxes. Editing either by hand marks the point as manual, so a
  // detected position that was corrected no longer carries the GPS label.
  const coordinate = {
    form,
    required: true,
    digits: 6,
    step: 0.000001,
    signed: true,
    onValueChange: () => form.setValue('location_source', 'manual', edit),
  }
  // Runs after a switch has changed and relies on the form already holding the new value. With
  // delivery off, switching pickup off leaves both false, so pickup is set back to true and a
  // toast explains why. Passing the switch's own name makes the one just touched spring back, not
  // the other.
  const keepOneMethod = (method: 'allow_delivery' | 'allow_pickup') => {
    if (form.getValues('allow_delivery') || form.getValues('allow_pickup')) return
    form.setValue(method, true, edit)
    toastError('At least one fulfillment method must be enabled')
  }

  return (
    <div className="grid items-start gap-4 xl:grid-cols-2">
      <Form form={form}>
        <Notice>
          Setting your store location enables customers to find you on the local marketplace and see if you
          deliver to their area. Your exact location is used only for distance calculations and is not
          publicly displayed.
        </Notice>
        <Card
          title="Store Location"
          description="Enter your store's coordinates or detect them automatically"
        >
          <div className="flex flex-col gap-4">
            <div className="flex flex-col items-start gap-1.5">
              <Button icon={<LocateFixed />} busy={detect.isPending} onClick={() => detect.mutate()}>
                {detect.isPending ? 'Detecting Location...' : 'Detect My Location'}
              </Button>
              <p className="text-ink-faint text-xs">
                Click to automatically detect your current location using GPS
              </p>
            </div>
            <div className="grid grid-cols-2 gap-4" onPaste={pastePoint}>
              <NumberField
                {...coordinate}
                name="latitude"
                label="Latitude"
                placeholder="40.712776"
                hint="Range: -90 to 90"
              />
              <NumberField
                {...coordinate}
                name="longitude"
                label="Longitude"
                placeholder="-74.005974"
                hint="Range: -180 to 180"
              />
            </div>
            <p className="text-ink-soft text-xs">
              <strong className="font-medium text-ink">Need help finding coordinates?</strong> You can use
              Google Maps: Right-click on your store location → Click the coordinates to copy them.
            </p>
            {hasPoint && (
              <Notice tone="success" title="Location Configured">
                <p>{`Last updated: ${updatedAt ? formatStoreDateTime(updatedAt, timeZone) : 'Never'}`}</p>
                <p className="mt-1.5 flex flex-wrap gap-1.5 tabular-nums">
                  <Badge>{`${latitude.toFixed(6)}, ${longitude.toFixed(6)}`}</Badge>
                  <Badge>{SOURCES[location_source]}</Badge>
                </p>
              </Notice>
            )}
          </div>
        </Card>
        <Card title="Fulfillment Options" description="Configure how customers can receive their orders">
          <div className="flex flex-col gap-4">
            <SwitchField
              form={form}
              name="allow_delivery"
              label="Allow Delivery"
              hint="Customers can request delivery to their location, once yours is set above"
              onValueChange={() => keepOneMethod('allow_delivery')}
            />
            <SwitchField
              form={form}
              name="allow_pickup"
              label="Allow In-Store Pickup"
              hint={
                store?.fulfillment_mode === 'operator'
                  ? 'Not offered while the marketplace delivers your orders'
                  : 'Customers can pick up orders from your store, at the address under Settings → General'
              }
              onValueChange={() => keepOneMethod('allow_pickup')}
            />
          </div>
        </Card>
        {allow_delivery && (
          <Card title="Delivery Radius" description="Set the maximum distance you can deliver to customers">
            <div className="flex flex-col gap-2 text-ink-faint text-xs">
              <p className="flex justify-between font-medium text-ink text-sm tabular-nums">
                <span>Delivery Range</span>
                <span>{LocationService.formatDistance(delivery_radius_meters)}</span>
              </p>
              <input
                type="range"
                aria-label="Delivery radius in meters"
                min={50}
                max={50_000}
                step={50}
                value={delivery_radius_meters}
                onChange={(event) =>
                  form.setValue('delivery_radius_meters', event.target.valueAsNumber, edit)
                }
                className="focus-ring tap-height w-full accent-brand-600"
              />
              <p className="flex justify-between">
                <span>50 m</span>
                <span>25 km</span>
                <span>50 km</span>
              </p>
              <p>
                Customers within this radius will see your store as available for delivery. You can adjust
                this based on your delivery capabilities. Those farther away can’t have anything delivered. To
                send parcels to them, add a zone below that covers where they live, such as the whole country.
                Its fee then holds near your store, too, unless a zone with a lower priority number covers
                your town.
              </p>
            </div>
          </Card>
        )}
        <SaveBar
          form={form}
          label="Save Location Settings"
          missing={!hasPoint && 'Not saved: it needs the latitude and longitude of your store.'}
        />
      </Form>
      {allow_delivery && (
        <div className="flex min-w-0 flex-col gap-4">
          <Section
            title="Delivery Pricing"
            description="Configure how much to charge for delivery based on distance"
          >
            <DeliveryPricingTiers />
          </Section>
          <Section
            title="Custom Delivery Zones"
            description="Define specific areas with custom pricing (zones override distance-based pricing)"
          >
            <DeliveryZonesManager />
          </Section>
          <DeliveryGuidance />
        </div>
      )}
    </div>
  )
}
