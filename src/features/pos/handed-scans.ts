import { useEffect, useEffectEvent } from 'react'
import type { TillProduct } from '@/services/products/till-products'
import { withdrawToasts } from '@/ui/toast'

interface HandedScan {
  storeId: string
  product: TillProduct
  code: string | undefined
}

/** The till takes a moment to open, and the cashier goes on scanning. */
const waitingScans: HandedScan[] = []
let takeScans: (() => void) | null = null

/** For the till's next cart, or its present one. The caller opens the till. */
export function handToTill(scan: HandedScan): void {
  waitingScans.push(scan)
  takeScans?.()
}

/** When the till doesn't open: they are no part of the next cart. Returns whether there were any. */
export const dropHandedScans = (): boolean => waitingScans.splice(0).length > 0

/** Takes what was scanned on other pages, in that order. */
export function useHandedScans(storeId: string | null, add: (scan: HandedScan) => void): void {
  const onScan = useEffectEvent(add)
  useEffect(() => {
    if (!storeId) return
    takeScans = () => {
      if (waitingScans.length > 0) withdrawToasts()
      for (const scan of waitingScans.splice(0)) if (scan.storeId === storeId) onScan(scan)
    }
    takeScans()
    return () => {
      takeScans = null
    }
  }, [storeId])
}
