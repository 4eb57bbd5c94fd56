/*
 * Lists the unit codes of an order's shipped goods inside a details element, with one paragraph
 * for each order line that the answer has an entry for. Opening the element enables the query, and
 * the answer is matched to the order's lines by variant.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type B2BPurchaseOrder, shippedUnitsQuery } from '@/services/wholesale/orders-service'
import { QueryState } from '@/shared/lists/query-state'
import { lineLabel } from '@/shared/wholesale/order-goods'

/** The codes of what an order has shipped, on demand: there may be hundreds. */
export function ShippedUnits({ order }: { order: B2BPurchaseOrder }) {
  const [isOpen, setIsOpen] = useState(false)
  const query = useQuery({ ...shippedUnitsQuery(order.store_id, order.id), enabled: isOpen })
  return (
    <details className="text-xs" onToggle={({ currentTarget }) => setIsOpen(currentTarget.open)}>
      <summary className="cursor-pointer">Units shipped</summary>
      <QueryState query={query} loading="Loading…" errorTitle="Could not load the units" isExtra>
        {(shipped) =>
          order.line_items.map((line) => {
            // A variant without an entry gives undefined here, so its line renders nothing instead
            // of a label with no codes behind it.
            const codes = shipped.find(({ variant_id }) => variant_id === line.variant_id)?.codes
            return (
              codes && (
                <p
                  key={line.variant_id}
                  className="wrap-anywhere"
                >{`${lineLabel(line)}: ${codes.join(', ')}`}</p>
              )
            )
          })
        }
      </QueryState>
    </details>
  )
}
