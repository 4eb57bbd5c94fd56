import { useStoreQuery } from '@/foundation/store/use-store-query'
import { plural } from '@/foundation/text/plural'
import type { CartItem } from '@/services/checkout/cart'
import { findOldestUnits } from '@/services/products/barcode-units'
import { unscannedUnits } from './cart-rules'

/** Which units count as sold because none were scanned, so that the cashier can compare them with those in hand. */
export function UnscannedUnits({ line }: { line: CartItem }) {
  const count = unscannedUnits(line)
  const { data: oldestCodes = [] } = useStoreQuery(
    ['oldest-units', line.variant_id, line.quantity],
    (storeId) => findOldestUnits(storeId, line.variant_id, line.quantity),
    { enabled: count > 0, staleTime: 0 },
  )
  if (count === 0) return null
  const codes = oldestCodes.filter((code) => !line.scannedBarcodes?.includes(code)).slice(0, count)
  return (
    <p className="wrap-anywhere text-warning-ink">
      {`Not scanned: ${codes.join(', ') || plural(count, 'unit')}. Scan what you hand over.`}
    </p>
  )
}
