import type { TrackingMode } from '@/services/products/product-records'

interface Counted {
  tracking_mode: TrackingMode
  stock: number | null
  threshold: number | null
}

/** Goods that sales have brought below their level are no mistake: only what the merchant has just entered is checked. */
export function thresholdError(now: Counted, stored: Counted | undefined, held: number): string | undefined {
  const isUntouched =
    now.tracking_mode === stored?.tracking_mode &&
    now.threshold === stored.threshold &&
    now.stock === stored.stock
  if (isUntouched || !now.threshold || now.threshold <= held) return undefined
  return `Threshold cannot exceed stock (${held} items)`
}
