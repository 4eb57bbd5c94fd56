/**
 * Sums up an order's goods: `OrderGoods` shows the first line and folds the others away, and
 * `lineLabel` names each. The variant id serves as React key, so it must not occur twice in one
 * order.
 */
export interface GoodsLine {
  variant_id: string
  quantity: number
  name?: string | null
  sku?: string | null
}

/**
 * Empty strings are passed over like null; the last resort is the first eight characters of the
 * variant id.
 */
export const lineLabel = (line: GoodsLine) => line.name || line.sku || `${line.variant_id.slice(0, 8)}…`

/** The first line of an order, and the others on demand. */
export function OrderGoods<Line extends GoodsLine>({
  lines,
  detailOf,
}: {
  lines: Line[]
  detailOf?: (line: Line) => string
}) {
  // With no lines, `first` is undefined and nothing appears.
  const [first, ...others] = lines.map((line) => (
    <div key={line.variant_id}>
      <p>{`${line.quantity.toLocaleString()} × ${lineLabel(line)}`}</p>
      {detailOf && <p className="text-ink-soft text-xs">{detailOf(line)}</p>}
    </div>
  ))
  return (
    <>
      {first}
      {others.length > 0 && (
        <details className="print:details-content:[content-visibility:visible]">
          <summary className="cursor-pointer">{`and ${others.length} more`}</summary>
          {others}
        </details>
      )}
    </>
  )
}
