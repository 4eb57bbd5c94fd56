/*
 * Shows an order's goods compactly, with quantities, folding all lines but the first into an
 * expandable list.
 */
import type { B2BPurchaseOrder } from '@/services/wholesale/orders-service'

type Line = B2BPurchaseOrder['line_items'][number]

/**
 * An empty name or SKU is skipped too, because of `||`; the last resort is the first 8 characters
 * of the variant id.
 */
export const lineLabel = (line: Line) => line.name || line.sku || `${line.variant_id.slice(0, 8)}…`

/** The first line of an order, and the others on demand. */
export function OrderGoods({ lines }: { lines: Line[] }) {
  const [first, ...others] = lines.map((line) => (
    <p key={line.variant_id}>{`${line.quantity.toLocaleString()} × ${lineLabel(line)}`}</p>
  ))
  return (
    <>
      {first}
      {others.length > 0 && (
        <details>
          <summary className="cursor-pointer">{`and ${others.length} more`}</summary>
          {others}
        </details>
      )}
    </>
  )
}
