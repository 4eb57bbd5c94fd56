import { createContext, use } from 'react'
import type { CartProduct, CartStoreGroup, CartSummary } from './cart-summary'

export interface CartState {
  /** Null until a load has succeeded; with `error` set, offer `refreshCart`. */
  cart: CartSummary | null
  /** True during the first load and while a change runs. */
  isLoading: boolean
  isOpen: boolean
  error: string | null
  totalItems: number
  subtotal: number
  grandTotal: number
  storesCount: number
  groupedByStore: CartStoreGroup[]
  /** Every change reports its outcome in a toast. Only this one also rejects. */
  addToCart: (product: CartProduct, quantity?: number) => Promise<void>
  removeFromCart: (itemId: string) => Promise<void>
  updateQuantity: (itemId: string, quantity: number) => Promise<void>
  clearCart: () => Promise<void>
  /** Once it is paid for. Quiet, as the payment has been announced. */
  takeBought: (bought: CartSummary) => Promise<void>
  clearStoreItems: (storeId: string, options?: { quiet?: boolean }) => Promise<void>
  refreshCart: () => Promise<void>
  toggleCart: () => void
  setCartOpen: (open: boolean) => void
}

export const CartContext = createContext<CartState | null>(null)

export function useCart(): CartState {
  const state = use(CartContext)
  if (!state) throw new Error('useCart must be used within a CartProvider')
  return state
}
