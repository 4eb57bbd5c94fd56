/*
 * Dialog for creating or editing a delivery zone: its prices, priority, colour and outline. The
 * outline lives in the form's `zone_polygon` field, and both the place search and the map write it
 * through `setShape`, while the map redraws from the watched value. On submit a new zone is sent
 * whole, whereas an edit is compared with the zone as it was opened and merged with its current
 * state. Stored and searched geometry both pass through `readZoneShape`, so the rest of the code
 * handles one shape format or null.
 */
import { useQuery } from '@tanstack/react-query'
import { Suspense, useState } from 'react'
import type * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { DeliveryPricing, type DeliveryZone } from '@/services/online-store/delivery-pricing'
import { storeLocationQuery } from '@/services/online-store/location-service'
import type { Place } from '@/services/online-store/places-service'
import { readZoneShape, ZONE_COLORS, type ZoneShape } from '@/services/online-store/zone-shapes'
import { FieldError, MoneyField, NumberField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { PlaceSearch } from '@/shared/places/place-search'
import { lazyPart } from '@/ui/lazy-part'
import { moneyText } from '@/ui/money-text'
import { Skeleton } from '@/ui/skeleton'
import { toast, toastError } from '@/ui/toast'
import { nextPriority, zoneSchema } from './delivery-price-schemas'

/**
 * The map's code is loaded when the dialog first renders it; the `Suspense` boundary below shows a
 * skeleton of the map area meanwhile, and the other fields can already be used.
 */
const ZoneMap = lazyPart(() => import('./zone-map'))

interface ZoneDialogProps {
  zone?: DeliveryZone
  /** The store's zones, after which a new one gets its priority and colour. */
  zones: DeliveryZone[]
  onClose: () => void
}

export function ZoneDialog({ zone, zones, onClose }: ZoneDialogProps) {
  const { currencyCode } = useCurrency()
  const { store } = useCurrentStore()
  // Undefined until loaded. Spreading undefined adds nothing, so the map can render with the
  // store's name before its location is known.
  const { data: location } = useQuery(storeLocationQuery(useStoreId()))
  const [isHintOpen, setIsHintOpen] = useState(false)
  const schema = zoneSchema(!zone)
  // Stays the same for as long as the dialog is open, so a repeated attempt to create the zone
  // carries the same id.
  const [id] = useState(newId)
  const save = useStoreMutation({
    mutationFn: async (storeId, fields: z.output<typeof schema>) => {
      if (!zone) return DeliveryPricing.createDeliveryZone({ ...fields, id, store_id: storeId })
      // Puts a stored row's polygon into the form's own format. Without this, the merge would
      // compare raw geometry with a parsed shape and could take an untouched outline for an edit.
      const withShape = (row: DeliveryZone) => ({ ...row, zone_polygon: readZoneShape(row.zone_polygon) })
      // Reads the zone as it is now, in the same format as `seenZone`, and falls back to the
      // opened copy if the zone is gone from the list.
      const readAgain = async () =>
        withShape((await DeliveryPricing.getDeliveryZones(storeId)).find((one) => one.id === zone.id) ?? zone)
      const seenZone = withShape(zone)
      // Without a shape on the map, the zone keeps its own.
      const zoneToSave = { ...fields, zone_polygon: fields.zone_polygon ?? seenZone.zone_polygon }
      // Takes three versions: what the user submits, what they saw on opening and, through
      // `readAgain`, what is stored now. The first two must share one format for their differences
      // to mean real edits.
      const edits = await mergedEdits(zoneToSave, seenZone, readAgain)
      return DeliveryPricing.updateDeliveryZone(zone.id, storeId, edits)
    },
    invalidates: [['delivery-zones']],
    onClose,
    successToast: zone ? 'Zone updated successfully' : 'Zone created successfully',
    errorToast: 'Failed to save zone',
  })
  // A new zone takes the next colour by the number of existing ones and wraps around: with a
  // palette of eight, the eleventh zone gets index 10 % 8 = 2. A stored fee of 0 is kept, whereas
  // a threshold of 0 becomes null and leaves its field empty.
  const form = useZodForm({
    schema,
    defaultValues: {
      zone_name: zone?.zone_name ?? '',
      delivery_fee: moneyText(zone?.delivery_fee ?? 150, 2),
      free_delivery_threshold: moneyText(zone?.free_delivery_threshold || null, 2),
      priority: zone?.priority ?? nextPriority(zones),
      color: zone?.color ?? ZONE_COLORS[zones.length % ZONE_COLORS.length] ?? ZONE_COLORS[0],
      zone_polygon: readZoneShape(zone?.zone_polygon),
    },
    onSubmit: save.mutateAsync,
  })
  const [shape, color] = form.watch(['zone_polygon', 'color'])

  // Replaces the outline, with null for none. An earlier error on it is cleared at once, since the
  // message under the colours would otherwise stay beside a newly drawn shape.
  const setShape = (next: ZoneShape | null) => {
    form.clearErrors('zone_polygon')
    form.setValue('zone_polygon', next, { shouldDirty: true })
  }
  // Takes over the place's name in either case, replacing what was typed, and validates it
  // immediately so that a "required" error does not linger. An empty or null short name falls back
  // to the full one.
  const pickPlace = (place: Place) => {
    const name = place.name || place.display_name
    const boundary = readZoneShape(place.geojson)
    form.setValue('zone_name', name, { shouldDirty: true, shouldValidate: true })
    if (boundary) {
      setShape(boundary)
      toast({ title: `Loaded boundary for ${name}`, variant: 'success' })
    } else {
      // Without a usable boundary, `setShape` is not called, so an outline already on the map
      // stays. Opening the drawing hint shows how to go on by hand; `onToggle` keeps this state in
      // step when the user folds the hint.
      toastError('No boundary polygon available for this place. Please use manual drawing.')
      setIsHintOpen(true)
    }
  }

  return (
    <FormDialog
      form={form}
      size="xl"
      title={zone ? 'Edit Delivery Zone' : 'Add Delivery Zone'}
      submitLabel={zone ? 'Update Zone' : 'Create Zone'}
      onClose={onClose}
    >
      <div className="grid gap-6 md:grid-cols-[2fr_3fr]">
        <div className="flex flex-col gap-4">
          <TextField
            form={form}
            name="zone_name"
            label="Zone Name"
            required
            placeholder="e.g., CBD Zone, Westlands Area"
          />
          <MoneyField form={form} name="delivery_fee" label={`Delivery Fee (${currencyCode})`} required />
          <MoneyField
            form={form}
            name="free_delivery_threshold"
            label={`Free Delivery Threshold (${currencyCode}, optional)`}
            placeholder="e.g., 800"
          />
          <NumberField
            form={form}
            name="priority"
            label="Priority"
            hint="Lower number = higher priority for overlapping zones"
          />
          <fieldset className="flex flex-wrap gap-2">
            <legend className="mb-2 font-medium text-sm">Zone Color</legend>
            {ZONE_COLORS.map((swatch) => (
              <input
                key={swatch}
                type="radio"
                name="color"
                title={swatch}
                aria-label={swatch}
                checked={swatch === color}
                onChange={() => form.setValue('color', swatch, { shouldDirty: true })}
                style={{ background: swatch }}
                className="focus-ring tap size-7 cursor-pointer appearance-none rounded-lg ring-ink ring-offset-2 checked:ring-2"
              />
            ))}
          </fieldset>
          <FieldError>{form.formState.errors.zone_polygon?.message}</FieldError>
        </div>
        <div className="flex min-w-0 flex-col gap-2 text-sm">
          <PlaceSearch
            withOutlines
            label="Search for Geographic Area (Recommended)"
            hint="Search for countries, states, cities, or neighborhoods to load their boundaries automatically"
            placeholder="e.g., California, New York City, Brooklyn, London..."
            failure="Failed to search for places. You can still draw the zone on the map."
            note={({ geojson }) =>
              readZoneShape(geojson) ? (
                <span className="text-success-ink text-xs">✓ Has boundary</span>
              ) : (
                <span className="text-warning-ink text-xs">⚠ No boundary (manual draw required)</span>
              )
            }
            onPick={pickPlace}
          />
          <h3 className="mt-2 font-medium">Zone Preview</h3>
          <Suspense fallback={<Skeleton className="h-80" />}>
            <ZoneMap
              store={{ name: store?.store_name ?? '', ...location }}
              shape={shape}
              color={color}
              onShapeChange={setShape}
            />
          </Suspense>
          <details
            open={isHintOpen}
            onToggle={(event) => setIsHintOpen(event.currentTarget.open)}
            className="text-ink-soft"
          >
            <summary className="focus-ring cursor-pointer rounded-sm">Advanced: Draw Custom Polygon</summary>
            <p className="pt-1">Use the polygon tool on the map to manually draw a custom delivery zone</p>
          </details>
        </div>
      </div>
    </FormDialog>
  )
}
