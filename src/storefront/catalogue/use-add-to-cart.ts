import { useMutation } from '@tanstack/react-query'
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
  return {
    isAdding: isPending,
    add(quantity: number, onSuccess?: () => void) {
      if (!isPending && !isLoading) mutate(quantity, { onSuccess })
    },
  }
}
