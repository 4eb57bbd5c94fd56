import { createContext, use } from 'react'
import type { CartProduct } from '../cart/cart-summary'
import type { GuestWishlistItem } from './wishlist-items'

export interface WishlistState {
  items: GuestWishlistItem[]
  totalItems: number
  /** True during the first load and while a change runs. */
  isLoading: boolean
  isOpen: boolean
  error: string | null
  /** Every change reports its outcome in a toast, and none rejects. */
  addToWishlist: (product: CartProduct) => Promise<void>
  removeFromWishlist: (productId: string) => Promise<void>
  clearWishlist: () => Promise<void>
  isInWishlist: (productId: string) => boolean
  refreshWishlist: () => Promise<void>
  toggleWishlist: () => void
  setWishlistOpen: (open: boolean) => void
}

export const WishlistContext = createContext<WishlistState | null>(null)

export function useWishlist(): WishlistState {
  const state = use(WishlistContext)
  if (!state) throw new Error('useWishlist must be used within a WishlistProvider')
  return state
}
