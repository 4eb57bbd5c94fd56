/*
 * Renders a minus and a plus button around a slot that holds a spinner while a step is being
 * saved. It keeps no stock of its own: a click passes -1 or 1 to `onAdjust`.
 */
import { Minus, Plus } from 'lucide-react'
import type { InventoryItem } from '@/services/products/product-records'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'

export interface StockControlProps {
  item: InventoryItem
  /**
   * Also lifts the real `disabled` from minus, so a row already showing 0 keeps the button
   * focusable until the step is done.
   */
  busy: boolean
  onAdjust: (delta: 1 | -1) => void
}

/** Decrements or increments the stock by one. */
export function StockControl({ item, busy, onAdjust }: StockControlProps) {
  // Not disabled while busy, as a disabled button loses the focus.
  const button = { variant: 'secondary', size: 'sm', 'aria-disabled': busy } as const
  return (
    <span className="inline-flex items-center gap-0.5">
      <IconButton
        {...button}
        title="Decrease stock"
        label={`Decrease stock of ${item.name}`}
        icon={<Minus />}
        disabled={!busy && item.stock <= 0}
        onClick={() => onAdjust(-1)}
      />
      <span className="grid min-w-4 place-items-center">{busy && <Spinner className="size-3.5" />}</span>
      <IconButton
        {...button}
        title="Increase stock"
        label={`Increase stock of ${item.name}`}
        icon={<Plus />}
        onClick={() => onAdjust(1)}
      />
    </span>
  )
}
