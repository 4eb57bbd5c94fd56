/*
 * Supplies the wishlist state to the components below it. The shopper data hook loads the list and
 * runs the changes, while the drawer's open flag is held here. Each change hands the hook a
 * function that returns the new list, together with the toast texts for success and failure.
 */
import { type ReactNode, useState } from 'react'
import { toast } from '@/ui/toast'
import { useShopperData } from '../account/use-shopper-data'
import { WishlistContext, type WishlistState } from './use-wishlist'
import {
  addWishlistItem,
  clearWishlistItems,
  GUEST_WISHLIST_STORAGE_KEY,
  loadWishlist,
  removeWishlistItem,
} from './wishlist-items'

/** Needs a `QueryClientProvider` above it. */
export function WishlistProvider({ children }: { children: ReactNode }) {
  const [isOpen, setWishlistOpen] = useState(false)
  const { data, isLoading, error, refresh, change } = useShopperData({
    name: 'wishlist',
    storageKey: GUEST_WISHLIST_STORAGE_KEY,
    load: loadWishlist,
    loadFailure: 'Failed to load wishlist',
  })
  // Before the first load has finished there is no data, and the list counts as empty; `isLoading`
  // tells the two apart.
  const items = data ?? []
  // Matches by product alone, so another size of a saved product counts as saved already.
  const isInWishlist = (productId: string) => items.some((item) => item.productId === productId)

  const state: WishlistState = {
    items,
    totalItems: items.length,
    isLoading,
    isOpen,
    error,
    addToWishlist: async (product) => {
      const name = product.product_name
      // A product that is already listed gets a toast and no request. While the list hasn't loaded
      // this check finds nothing, and the add goes ahead.
      if (isInWishlist(product.product_id))
        return toast({ title: 'Already in wishlist', description: `${name} is already in your wishlist` })
      await change({
        run: (signedIn) => addWishlistItem(signedIn, product),
        success: { title: 'Added to wishlist', description: `${name} has been added to your wishlist` },
        failure: 'Failed to add item to wishlist',
      })
    },
    removeFromWishlist: (productId) =>
      change({
        run: (signedIn) => removeWishlistItem(signedIn, productId),
        success: { title: 'Removed from wishlist', description: 'Item has been removed from your wishlist' },
        failure: 'Failed to remove item',
      }),
    clearWishlist: () =>
      change({
        run: clearWishlistItems,
        success: { title: 'Wishlist cleared', description: 'All items have been removed from your wishlist' },
        failure: 'Failed to clear wishlist',
      }),
    isInWishlist,
    refreshWishlist: refresh,
    // The updater form works from the latest value, so two toggles in a row cancel out.
    toggleWishlist: () => setWishlistOpen((open) => !open),
    setWishlistOpen,
  }
  return <WishlistContext value={state}>{children}</WishlistContext>
}
