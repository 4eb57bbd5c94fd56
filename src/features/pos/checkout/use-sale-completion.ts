import { useState } from 'react'
import { useNavigate } from 'react-router'
import { normalizeBackendError } from '@/foundation/backend-errors'
import { useAuth } from '@/foundation/use-auth'
import { useCurrency } from '@/foundation/use-currency'
import { useCurrentStore } from '@/foundation/use-store'
import type { CartItem, StoreDetails } from '@/services/checkout/cart'
import { createPosSale } from '@/services/checkout/sale-commit'
import type { StoreCustomer } from '@/services/customers-service'
import { finishSale } from '@/shared/receipts/sale-finisher'
import { keepSale, type PaidTender } from '../cart-memory'
import { NEW_SALE, type NewSaleState } from '../routes'
import { useTakeSold } from '../use-products'

/** A printer that doesn't answer may not keep the next customer waiting. */
const PRINT_PATIENCE_MS = 10_000

const OUT_OF_STOCK = 'This sale could not be completed: one of the items no longer has enough stock.'

function reasonOf(error: unknown): string {
  const { message } = normalizeBackendError(error)
  return /insufficient_stock/i.test(message) ? OUT_OF_STOCK : `Failed to complete transaction. ${message}`
}

/** Commits the sale, hands out its receipts and makes room for the next customer. */
export function useSaleCompletion(storeDetails: StoreDetails | null) {
  const navigate = useNavigate()
  const { user, getUserRoleInStore } = useAuth()
  const { storeId } = useCurrentStore()
  const { currency } = useCurrency()
  const takeSold = useTakeSold()
  const [error, setError] = useState<string | null>(null)

  async function completeSale(
    { method, details, customerId }: PaidTender,
    cart: CartItem[],
    customer: StoreCustomer | null,
  ) {
    if (!storeId) return setError('No store selected.')
    setError(null)
    try {
      const { saleId, actualPaymentMethod } = await createPosSale(
        storeId,
        cart,
        method,
        details,
        customerId,
        {
          createdBy: user?.id ?? null,
          processedByName: user?.name ?? null,
          userStoreRole: getUserRoleInStore(storeId),
        },
      )
      keepSale({ userId: user?.id, storeId }, { cart: [] })
      takeSold([
        ...cart,
        ...details.freeItems.map(({ variantId, quantity }) => ({ variant_id: variantId, quantity })),
      ])
      const finished = finishSale({
        saleId,
        storeId,
        cartItems: cart,
        details,
        actualPaymentMethod,
        storeDetails,
        processedByName: user?.name ?? null,
        saleTimestamp: new Date().toISOString(),
        customerName: customer?.name ?? null,
        customerPhone: customer?.phone ?? null,
        currency,
      })
      await Promise.race([finished, new Promise((resolve) => setTimeout(resolve, PRINT_PATIENCE_MS))])
      const state: NewSaleState = { lastSale: { total: details.total, change: details.change ?? null } }
      navigate(NEW_SALE, { replace: true, state })
    } catch (failure) {
      console.error('Error completing transaction:', failure)
      setError(reasonOf(failure))
      throw failure
    }
  }
  return { completeSale, error }
}
