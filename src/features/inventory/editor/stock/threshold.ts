import type { TrackingMode } from '@/services/products/product-records'

interface Counted {
  tracking_mode: TrackingMode
  stock: number | null
  threshold: number | null
}

/** Validates only edited values: stock may have fallen below its threshold through sales. */
export function thresholdError(now: Counted, stored: Counted | undefined, held: number): string | undefined {
  const isUntouched =
    now.tracking_mode === stored?.tracking_mode &&
    now.threshold === stored.threshold &&
    now.stock === stored.stock
  if (isUntouched || !now.threshold || now.threshold <= held) return undefined
  return `Threshold cannot exceed stock (${held} items)`
}
