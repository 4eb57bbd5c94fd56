/*
 * Holds the one cart state that `useCart` hands out, and picks for each change between the backend
 * service and the guest's local storage. Loading and changing both go through `useShopperData`,
 * which queues the changes and puts the cart that each returns in place of the shown one. Every
 * `run` must therefore return the whole cart after the change.
 */
import { type ReactNode, useState } from 'react'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { toastError } from '@/ui/toast'
import { useShopperData } from '../account/use-shopper-data'
import { marketplaceCartService as service } from './cart-service'
import { type CartSummary, EMPTY_CART } from './cart-summary'
import {
  addToGuestCart,
  GUEST_CART_STORAGE_KEY,
  loadGuestCart,
  readGuestCart,
  saveGuestCart,
  setGuestQuantity,
  takeBoughtByGuest,
} from './guest-cart'
import { CartContext, type CartState } from './use-cart'

/**
 * For a signed-in shopper the guest cart is moved first, so that the cart read afterwards includes
 * it. This runs on every load, but once the guest cart is empty there is nothing left to move.
 */
async function loadCart(signedIn: boolean): Promise<CartSummary> {
  if (!signedIn) return loadGuestCart()
  for (const { productName, reason } of await service.mergeCart())
    toastError(`${productName} was not moved to your cart`, reason)
  return service.getCart()
}

/** Needs a `QueryClientProvider` above it. */
export function CartProvider({ children }: { children: ReactNode }) {
  const [isOpen, setCartOpen] = useState(false)
  const addition = useRetryKey()
  const { data, isLoading, error, refresh, change, changeOrThrow } = useShopperData({
    name: 'cart',
    storageKey: GUEST_CART_STORAGE_KEY,
    load: loadCart,
    loadFailure: 'Failed to load cart',
  })
  // Lets the totals read 0 before the first load, while `cart` itself stays null so that a view
  // can tell loading from empty.
  const shownCart = data ?? EMPTY_CART

  const state: CartState = {
    cart: data ?? null,
    isLoading,
    isOpen,
    error,
    totalItems: shownCart.total_items,
    subtotal: shownCart.subtotal,
    grandTotal: shownCart.grand_total,
    storesCount: shownCart.stores_count,
    groupedByStore: shownCart.grouped_by_store,
    // The one change that rejects, so a caller can tell whether the product went in. The others
    // resolve even after a failure, which has then been shown in a toast.
    addToCart: (product, quantity = 1) =>
      changeOrThrow({
        run: async (signedIn) => {
          if (!signedIn) return addToGuestCart(product, quantity)
          const item = { productId: product.product_id, variantId: product.variant_id, quantity }
          const cart = await service.addToCart({ ...item, key: addition.keyFor(JSON.stringify(item)) })
          // Reached only when the add and the read after it have succeeded. After a failure the
          // key isn't renewed, so that pressing again can't add the same thing twice.
          addition.renew()
          return cart
        },
        success: {
          title: 'Added to cart',
          description: `${product.product_name} has been added to your cart`,
        },
        failure: 'Failed to add item to cart',
      }),
    removeFromCart: (itemId) =>
      change({
        run: (signedIn) => (signedIn ? service.removeFromCart(itemId) : setGuestQuantity(itemId, 0)),
        success: { title: 'Removed from cart', description: 'Item has been removed from your cart' },
        failure: 'Failed to remove item',
      }),
    updateQuantity: (itemId, quantity) =>
      change({
        run: (signedIn) =>
          signedIn ? service.updateQuantity(itemId, quantity) : setGuestQuantity(itemId, quantity),
        failure: 'Failed to update quantity',
      }),
    clearCart: () =>
      change({
        // The service returns nothing here, so the empty cart is supplied.
        run: (signedIn) => (signedIn ? service.clearCart().then(() => EMPTY_CART) : saveGuestCart([])),
        success: { title: 'Cart cleared', description: 'All items have been removed from your cart' },
        failure: 'Failed to clear cart',
      }),
    takeBought: (bought) =>
      change({
        run: (signedIn) => (signedIn ? service.takeBought(bought) : takeBoughtByGuest(bought)),
        failure: 'Failed to take what you bought out of your cart',
      }),
    clearStoreItems: (storeId, options) =>
      change({
        // A quiet call drops only the success toast; a failure is still shown.
        run: (signedIn) =>
          signedIn
            ? service.clearStoreItems(storeId)
            : saveGuestCart(readGuestCart().filter((item) => item.storeId !== storeId)),
        success: options?.quiet
          ? undefined
          : { title: 'Store items removed', description: 'All items from this store have been removed' },
        failure: 'Failed to remove store items',
      }),
    refreshCart: refresh,
    toggleCart: () => setCartOpen((open) => !open),
    setCartOpen,
  }
  return <CartContext value={state}>{children}</CartContext>
}
