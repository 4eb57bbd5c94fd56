import { useMutation } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { useCart } from '../cart/use-cart'
import type { MarketplaceProductViewRow } from './product-row'

const DOUBLE_CLICK_MS = 500

/** One button's add to the cart. The cart reports the outcome. */
export function useAddToCart(product: MarketplaceProductViewRow) {
  const { addToCart, isLoading } = useCart()
  const { mutate, isPending } = useMutation({
    // A guest's add is done at once, and the second press of a double click would add again.
    mutationFn: (quantity: number) =>
      Promise.all([addToCart(product, quantity), new Promise((end) => setTimeout(end, DOUBLE_CLICK_MS))]),
  })
  // A press while the cart is still loading, or takes in something else, waits for its turn.
  const [waiting, setWaiting] = useState<{ quantity: number; onSuccess?: () => void } | null>(null)
  const addWaiting = useEffectEvent(() => {
    if (!waiting) return
    setWaiting(null)
    mutate(waiting.quantity, waiting)
  })
  const isNext = waiting !== null && !isLoading
  useEffect(() => {
    if (isNext) addWaiting()
  }, [isNext])
  return {
    isAdding: isPending || waiting !== null,
    add(quantity: number, onSuccess?: () => void) {
      if (!isPending && !waiting) setWaiting({ quantity, onSuccess })
    },
  }
}
