/*
 * Shows a store's delivery zones as a list and opens one shared dialog for adding or editing them.
 * The loaded zones feed the heading's count, the rows and the dialog, which needs them to propose
 * a priority and colour for a new zone. Deleting a zone changes no local state: it invalidates the
 * `delivery-zones` key, as the dialog's save does, so the query result stays the one source of
 * what is shown.
 */
import { useQuery } from '@tanstack/react-query'
import { MapIcon, Plus } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  DeliveryPricing,
  type DeliveryZone,
  deliveryZonesQuery,
} from '@/services/online-store/delivery-pricing'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { DeliveryPriceRow, PRICE_LIST } from './delivery-price-row'
import { ZoneDialog } from './zone-dialog'

export function DeliveryZonesManager() {
  const query = useQuery(deliveryZonesQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  // Three states in one value: null is closed, `{}` opens the dialog for a new zone, and `{ zone
  // }` edits that one. The dialog is mounted only while this is set, so each opening starts from
  // fresh defaults and a fresh id, and a cancelled draft leaves nothing behind.
  const [open, setOpen] = useState<{ zone?: DeliveryZone } | null>(null)
  const remove = useStoreMutation({
    // Rows pass the zone's id alone, and the store id arrives as the first argument.
    // `deleteDeliveryZone` takes the two the other way round, so the swap here matters.
    mutationFn: (storeId, id: string) => DeliveryPricing.deleteDeliveryZone(id, storeId),
    invalidates: [['delivery-zones']],
    successToast: 'Zone deleted successfully',
    errorToast: 'Failed to delete zone',
  })

  return (
    <QueryState
      query={query}
      loading={<ListRowsSkeleton rows={3} />}
      errorTitle="Failed to load delivery zones"
    >
      {(zones) => (
        <div className="flex flex-col gap-3">
          <div className="flex items-center justify-between gap-2">
            <h3 className="font-medium text-sm">{`Delivery Zones (${zones.length})`}</h3>
            <Button size="sm" icon={<Plus />} onClick={() => setOpen({})}>
              Add Zone
            </Button>
          </div>
          {zones.length === 0 ? (
            <EmptyState
              icon={<MapIcon />}
              title="No delivery zones yet"
              description="Define specific areas with custom pricing. Zones override distance-based pricing."
              action={<Button onClick={() => setOpen({})}>Create Your First Zone</Button>}
            />
          ) : (
            <ul className={PRICE_LIST}>
              {zones.map((zone) => (
                <DeliveryPriceRow
                  key={zone.id}
                  noun="zone"
                  name={zone.zone_name}
                  swatch={zone.color}
                  badge={<Badge>{`Priority: ${zone.priority}`}</Badge>}
                  facts={[formatPrice(zone.delivery_fee)]}
                  freeOver={zone.free_delivery_threshold}
                  onEdit={() => setOpen({ zone })}
                  onDelete={() => remove.mutate(zone.id)}
                />
              ))}
            </ul>
          )}
          {open && <ZoneDialog zone={open.zone} zones={zones} onClose={() => setOpen(null)} />}
        </div>
      )}
    </QueryState>
  )
}
