/*
 * Lets the user search for places and map their outlines to one currency, next to a map of the
 * regions chosen so far. Each addition or removal is stored at once, so the footer button only
 * closes the dialog. Both go through the one `save` mutation, which reads the stored list again,
 * changes one entry and writes the whole list back. The list and the map are drawn from the
 * regions query, not from a local copy.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { StoreCurrency } from '@/foundation/money/store-currencies'
import {
  type CurrencyRegion,
  type FoundRegion,
  storeCurrencyService,
} from '@/foundation/money/store-currency-service'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { CURRENCY_KEYS, currencyRegionsQuery, placesQuery } from './currency-service'
import { RegionMap } from './region-map'

/**
 * Only areas can be mapped. A point, a line or a missing shape gives false, and as a type guard it
 * lets `add` use the shape as a region's geometry.
 */
const isOutline = (shape: FoundRegion['geojson']): shape is CurrencyRegion['geometry'] =>
  shape?.type === 'Polygon' || shape?.type === 'MultiPolygon'

/**
 * A default export because the currency card imports it on demand.
 */
export default function RegionEditor({
  currency,
  onClose,
}: {
  currency: StoreCurrency
  onClose: () => void
}) {
  const { currency_code: code } = currency
  const query = useQuery(currencyRegionsQuery(useStoreId(), currency))
  const queryClient = useQueryClient()
  const [text, setText] = useState('')
  // The search waits until typing has paused for half a second, and `placesQuery` stays off below
  // three characters. The result list checks the undelayed text too: on shortening "Ken" to "Ke"
  // it vanishes at once, though the delayed text is still "Ken".
  const places = useQuery(placesQuery(useDebouncedValue(text, 500)))
  // `isAdded` tells an addition from a removal, and the toasts read it from the same variables. If
  // the read fails, the function throws before the write, and the stored list stays as it was.
  const save = useStoreMutation({
    mutationFn: async (storeId, { region, isAdded }: { region: CurrencyRegion; isAdded: boolean }) => {
      // A colleague may have added or removed others since.
      const stored = await queryClient.fetchQuery({
        ...currencyRegionsQuery(storeId, currency),
        staleTime: 0,
      })
      // Leaves out the region's own name in both cases. With Kenya and Uganda stored, removing
      // Kenya writes Uganda alone; adding Kenya writes Uganda, then Kenya, so a region that a
      // colleague has just added is replaced and not doubled.
      const others = stored.filter(({ name }) => name !== region.name)
      await storeCurrencyService.setCurrencyRegions(storeId, code, isAdded ? [...others, region] : others)
    },
    invalidates: CURRENCY_KEYS,
    successToast: (_, { region, isAdded }) =>
      isAdded ? `Added ${region.short_name || region.name}` : 'Region removed',
    errorToast: (_, { isAdded }) => ({ title: isAdded ? 'Failed to add region' : 'Failed to remove region' }),
    // Clears the search only after an addition, whose result is used up. A removal or a failure
    // leaves the text for the next step.
    onSuccess: (_, { isAdded }) => isAdded && setText(''),
  })
  const { confirm, dialog } = useConfirmDialog()
  // The region leaves the list only when the query is read again after the save, not when the
  // dialog is answered.
  const askToRemove = async (region: CurrencyRegion) => {
    const isConfirmed = await confirm({
      title: `Remove ${region.short_name || region.name}?`,
      message: `It no longer belongs to ${code}.`,
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: 'You can search for it and add it again.',
    })
    if (isConfirmed) save.mutate({ region, isAdded: false })
  }
  // Both refusals come before any request. `regions` is the list on screen, which may be behind
  // the stored one; `save` compares names again with what it has just read.
  const add = (regions: CurrencyRegion[], { name, display_name, geojson }: FoundRegion) => {
    if (!isOutline(geojson)) return toastError('No boundary available for this area')
    if (regions.some((one) => one.name === display_name)) return toastError('Region already added')
    // The full display name serves as the key, since short names repeat: two places both called
    // Springfield differ in their full names and can both be mapped. The short name is kept for
    // labels.
    const region = { name: display_name, display_name, short_name: name, geometry: geojson }
    save.mutate({ region, isAdded: true })
  }

  return (
    <Dialog
      title="Region & Boundary Mapping"
      description={`Mapping ${currency.currency_name ?? code} (${code}) to geographic zones.`}
      size="xl"
      onClose={onClose}
      footer={
        <Button variant="primary" onClick={onClose}>
          Save & Close
        </Button>
      }
    >
      <QueryState query={query} errorTitle="Failed to load currency regions">
        {(regions) => (
          <div className="grid gap-4 text-sm md:grid-cols-[18rem_1fr]">
            <div className="flex min-w-0 flex-col gap-2">
              <Field
                label="Search for Geographic Area"
                hint="Search for countries, states, cities, or neighborhoods to load their boundaries automatically."
              >
                <Input
                  placeholder="e.g. USA, California, New York City…"
                  value={text}
                  onValueChange={setText}
                  trailing={places.isFetching && <Spinner />}
                />
              </Field>
              <div className="max-h-56 overflow-y-auto">
                {text.length >= 3 &&
                  places.data?.map((place) => (
                    <button
                      key={place.display_name + place.geojson?.type}
                      type="button"
                      disabled={save.isPending}
                      className="flex w-full cursor-pointer flex-col rounded-lg p-2 text-left hover:bg-canvas"
                      onClick={() => add(regions, place)}
                    >
                      <span className="font-medium">{place.name || place.display_name}</span>
                      <span className="text-ink-soft text-xs">{place.display_name}</span>
                      <span className="text-ink-faint text-xs">
                        {place.geojson ? 'Has boundary' : 'No boundary available'}
                      </span>
                    </button>
                  ))}
              </div>
              <h3 className="font-medium">Selected Regions</h3>
              {regions.length === 0 && <p className="text-ink-soft">No regions mapped yet</p>}
              {regions.map((region) => (
                <div key={region.name} className="flex items-center justify-between gap-2">
                  {region.short_name || region.name}
                  <IconButton
                    size="sm"
                    label={`Remove ${region.short_name || region.name}`}
                    icon={<Trash2 />}
                    disabled={save.isPending}
                    onClick={() => askToRemove(region)}
                  />
                </div>
              ))}
            </div>
            <RegionMap regions={regions} />
          </div>
        )}
      </QueryState>
      {dialog}
    </Dialog>
  )
}
