import { useQueryClient } from '@tanstack/react-query'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { plural } from '@/foundation/text/plural'
import type { CartItem } from '@/services/checkout/cart'
import type { FreeLine } from '@/services/checkout/sale-payload'
import { findOldestUnits } from '@/services/products/barcode-units'
import { type CartUnits, takenUnits, unitsIn, unscannedUnits } from './cart-rules'

const KEY = 'oldest-units'

const countOf = (lines: readonly CartUnits[], variantId: string) =>
  unitsIn(lines.filter(({ variant_id }) => variant_id === variantId))

interface UnscannedUnitsProps {
  line: CartUnits
  /** All lines of the sale, where others may have the same goods. */
  lines?: readonly CartUnits[]
  /** It is given away, and a scan would add one to pay for. */
  isFree?: boolean
}

/** Which units are sold because none were scanned, so that the cashier can compare them with those in hand. */
export function UnscannedUnits({ line, lines = [line], isFree }: UnscannedUnitsProps) {
  const count = unscannedUnits(line)
  const most = countOf(lines, line.variant_id)
  const { data: oldestCodes = [] } = useStoreQuery(
    [KEY, line.variant_id, most],
    (storeId) => findOldestUnits(storeId, line.variant_id, most),
    // They stay as named until the sale has its answer, and are others for the next customer.
    { enabled: count > 0, staleTime: 0, gcTime: 0, refetchOnReconnect: false },
  )
  if (count === 0) return null
  const units = takenUnits(lines, line, oldestCodes).join(', ') || plural(count, 'unit')
  return (
    <p className="wrap-anywhere text-warning-ink">
      {isFree ? `Hand over: ${units}` : `Not scanned: ${units}. Scan what you hand over.`}
    </p>
  )
}

/** Cart and gifts in which units that were not scanned have the first of these codes. */
function withCodes(
  cart: CartItem[],
  freeItems: FreeLine[],
  codesFor: (variantId: string, count: number) => string[] | undefined,
) {
  const gifts = freeItems.map((gift) => ({
    ...gift,
    variant_id: gift.variantId,
    tracking_mode: cart.find(({ variant_id }) => variant_id === gift.variantId)?.tracking_mode ?? null,
  }))
  const lines = [...cart, ...gifts]
  const codesOf = (line: CartUnits) => {
    const codes = codesFor(line.variant_id, countOf(lines, line.variant_id)) ?? []
    const takenCodes = takenUnits(lines, line, codes)
    return takenCodes.length > 0 && { scannedBarcodes: [...(line.scannedBarcodes ?? []), ...takenCodes] }
  }
  return {
    cart: cart.map((line) => ({ ...line, ...codesOf(line) })),
    freeItems: freeItems.map((gift, at) => ({ ...gift, ...(gifts[at] && codesOf(gifts[at])) })),
  }
}

/** Cart and gifts with the units that the sale took, which may be others than the till named last. */
export const withSoldUnits = (
  cart: CartItem[],
  freeItems: FreeLine[],
  soldCodes: Readonly<Record<string, string[]>>,
) =>
  withCodes(
    cart.map(({ scannedBarcodes: _, ...line }) => line),
    freeItems,
    (variantId) => soldCodes[variantId],
  )

/** For the commit of what `UnscannedUnits` names. */
export function useNamedUnits() {
  const client = useQueryClient()
  const { storeId } = useCurrentStore()
  return {
    /** Cart and gifts with the codes of all their units, also of those that the cashier was told to hand over. */
    nameUnits: (cart: CartItem[], freeItems: FreeLine[]) =>
      withCodes(cart, freeItems, (variantId, count) =>
        client.getQueryData<string[]>([storeId, KEY, variantId, count]),
      ),
    /** Names others, after some were sold elsewhere. */
    nameAgain: () => client.invalidateQueries({ queryKey: [storeId, KEY] }),
  }
}
