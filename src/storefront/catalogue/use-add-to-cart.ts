import { useMutation } from '@tanstack/react-query'
import { useCart } from '../cart/use-cart'
import type { MarketplaceProductViewRow } from './product-row'

/** One button's add to the cart. The cart reports the outcome. */
export function useAddToCart(product: MarketplaceProductViewRow) {
  const { addToCart, isLoading } = useCart()
  const { mutate, isPending } = useMutation({
    mutationFn: (quantity: number) => addToCart(product, quantity),
  })
  return {
    isAdding: isPending,
    add(quantity: number, onSuccess?: () => void) {
      if (!isPending && !isLoading) mutate(quantity, { onSuccess })
    },
  }
}
