/*
 * Asks which of several products a scanned barcode means and hands the answer back as a promise.
 * `choose` answers by itself for an empty list or a single product. Otherwise it queues a
 * question, `dialog` shows it, and `onSettle` resolves it, which lets the next one be asked.
 */
import { useRef } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { variantLabel } from '@/services/checkout/cart'
import type { TillProduct } from '@/services/products/till-products'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { useRequest } from '@/ui/use-request'

interface ChoiceProps {
  products: readonly TillProduct[]
  /**
   * Null when the dialog is closed without a choice; `choose` then resolves to null, as it does
   * for an empty list.
   */
  onSettle: (product: TillProduct | null) => void
}

function ProductChoice({ products, onSettle }: ChoiceProps) {
  const { formatPrice } = useCurrency()
  return (
    <Dialog title="Which product is it?" onClose={() => onSettle(null)}>
      {/* Not on a button, which the Enter at the end of the next scan would press. */}
      <p data-autofocus tabIndex={-1} className="text-ink-soft text-sm outline-none">
        {`${products.length} products have this barcode.`}
      </p>
      <ul className="mt-3 flex flex-col gap-2">
        {products.map((product) => (
          <li key={product.variant_id}>
            <Button
              className="h-auto w-full justify-between gap-4 py-2.5 text-left"
              onClick={() => onSettle(product)}
            >
              <span className="min-w-0">
                <span className="block truncate">
                  {[product.name, variantLabel(product)].filter(Boolean).join(' - ')}
                </span>
                <span className="block truncate font-normal text-ink-soft text-xs">
                  {`SKU: ${product.sku} · ${product.stock} in stock`}
                </span>
              </span>
              <span className="shrink-0 tabular-nums">{formatPrice(product.price)}</span>
            </Button>
          </li>
        ))}
      </ul>
    </Dialog>
  )
}

/**
 * `choose` asks which product was scanned where several have the code, once for each scan: more of them may come before the
 * first is answered. Render `dialog` once.
 */
export function useProductChoice() {
  const { request, ask, settle } = useRequest<readonly TillProduct[], TillProduct | null>(null)
  // The end of the queue. It starts out resolved, so the first question needn't wait, and a ref
  // keeps it across renders.
  const lastAnswer = useRef<Promise<TillProduct | null>>(Promise.resolve(null))
  return {
    choose: async (products: readonly TillProduct[]): Promise<TillProduct | null> => {
      // Doesn't join the queue, so a scan with one match is answered even while an earlier
      // question is open.
      if (products.length < 2) return products[0] ?? null
      // With scans A and B, B is asked only after A is settled; A's answer isn't used for B.
      lastAnswer.current = lastAnswer.current.then(() => ask(products))
      return lastAnswer.current
    },
    dialog: request && <ProductChoice products={request} onSettle={settle} />,
  }
}
