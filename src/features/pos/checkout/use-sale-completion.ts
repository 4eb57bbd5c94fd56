import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import {
  getErrorMessage,
  isNetworkError,
  isUnanswered,
  normalizeBackendError,
} from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { StoreDetails } from '@/services/checkout/cart'
import { createPosSale } from '@/services/checkout/sale-commit'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'
import type { StoreCustomer } from '@/services/customers/customers-service'
import { finishSale } from '@/shared/receipts/sale-finisher'
import { useNotify } from '@/ui/use-notify'
import { isSoldCart, SOLD_CARTS, soldCarts, type TenderedSale, useSaleMemory } from '../cart-memory'
import { giftsInStock, holdsUnit, unitsIn, withoutUnits } from '../cart-rules'
import { NEW_SALE, type NewSaleState } from '../navigation-state'
import { useNamedUnits, withSoldUnits } from '../unscanned-units'
import { useCatalogueChanges } from '../use-products'

export const SOLD_IN_ANOTHER_TAB =
  'This cart was sold in another tab. For another customer, go back and scan the goods again.'

const MOST_SOLD_CARTS = 100

export function noteSoldCart(checkoutKey: string): void {
  try {
    localStorage.setItem(SOLD_CARTS, JSON.stringify([checkoutKey, ...soldCarts()].slice(0, MOST_SOLD_CARTS)))
  } catch {}
}

/** An unresponsive printer must not block the next sale. */
const PRINT_TIMEOUT_MS = 10_000

const OUT_OF_STOCK =
  'This sale could not be completed: one of the items no longer has enough stock. An online order may keep it. Until that is paid, a manager can cancel it.'

const GIFT_OUT_OF_STOCK = 'This sale could not be completed: a free item is out of stock.'

/** The codes of units that the backend could not sell. */
const goneUnits = (message: string) =>
  /insufficient_stock: (.+) no longer available/.exec(message)?.[1]?.split(', ')

const codesOf = ({ cart, freeItems }: Pick<PosPaymentDetails, 'freeItems'> & Pick<TenderedSale, 'cart'>) =>
  [...cart, ...freeItems].flatMap(({ scannedBarcodes = [] }) => scannedBarcodes)

export interface SaleFailure {
  text: string
  /** Another unit has to be scanned. */
  lacksUnit?: boolean
  isUnanswered?: boolean
  /** Enough for all but the gifts: completed again, the sale goes without those that are missing. */
  stock?: ReadonlyMap<string, number>
}

const isShortOfGiftsAlone = ({ cart, details }: TenderedSale, stock: ReadonlyMap<string, number>) =>
  cart.every(({ variant_id, quantity }) => quantity <= (stock.get(variant_id) ?? 0)) &&
  unitsIn(giftsInStock(cart, details.freeItems, stock)) < unitsIn(details.freeItems)

/** Tills that sell the same goods name the same units. If one of them is always too late, its cashier is asked. */
const MOST_ATTEMPTS = 6

/** The error code of an exception raised by a procedure. */
const REFUSED = 'P0001'

/** Commits the sale, issues its receipts and resets the till. */
export function useSaleCompletion(storeDetails: StoreDetails | null) {
  const navigate = useNavigate()
  const { user, getUserRoleInStore } = useAuth()
  const { storeId } = useCurrentStore()
  const { currency, formatPrice } = useCurrency()
  const { notifyInfo, notifyWarning } = useNotify()
  const queryClient = useQueryClient()
  const memory = useSaleMemory()
  const catalogue = useCatalogueChanges()
  const { nameUnits, nameAgain } = useNamedUnits()
  const [error, setError] = useState<SaleFailure | null>(null)

  /**
   * If a unit that nobody scanned has been sold elsewhere, another takes its place, and the cashier hears which one.
   * Returns cart and details with the units that were sold, also by an earlier attempt whose answer was lost.
   */
  async function commit(store: string, { cart, details, customerId }: TenderedSale) {
    const actor = {
      createdBy: user?.id ?? null,
      processedByName: user?.name ?? null,
      userStoreRole: getUserRoleInStore(store),
    }
    const namedFirst = codesOf(nameUnits(cart, details.freeItems))
    for (let attempt = 1; ; attempt++) {
      const named = nameUnits(cart, details.freeItems)
      const namedDetails = { ...details, freeItems: named.freeItems }
      try {
        const { unitCodes, ...sale } = await createPosSale(
          store,
          named.cart,
          details.method,
          namedDetails,
          customerId,
          actor,
        )
        const sold = withSoldUnits(cart, details.freeItems, unitCodes)
        const soldCodes = codesOf(sold)
        const others = soldCodes.filter((code) => !namedFirst.includes(code))
        if (others.length) {
          const replaced = namedFirst.filter((code) => !soldCodes.includes(code))
          const reason = replaced.length ? `In place of ${replaced.join(', ')}` : undefined
          notifyWarning(`Hand over ${others.join(', ')}`, reason)
        }
        return {
          ...sale,
          cart: sold.cart,
          details: { ...details, freeItems: sold.freeItems },
          unscannedUnits: soldCodes.filter((code) => !holdsUnit(cart, code)),
        }
      } catch (failure) {
        const gone = goneUnits(normalizeBackendError(failure).message)
        if (!gone || gone.some((code) => holdsUnit(cart, code)) || attempt === MOST_ATTEMPTS) throw failure
        await nameAgain()
      }
    }
  }

  async function completeSale(sale: TenderedSale, customer: StoreCustomer | null) {
    const { cart } = sale
    // The cashier has read that some gifts are out of stock, and goes on.
    const { stock } = error ?? {}
    const details = stock
      ? { ...sale.details, freeItems: giftsInStock(cart, sale.details.freeItems, stock) }
      : sale.details
    if (!storeId) return setError({ text: 'No store selected.' })
    setError(null)
    try {
      // It would be answered with the sale that there is, and another customer's money be missing in the books.
      if (isSoldCart(details.checkoutKey))
        throw Object.assign(new Error(SOLD_IN_ANOTHER_TAB), { code: REFUSED })
      const { unscannedUnits, ...sold } = await commit(storeId, { ...sale, details })
      // Its answer may come after the cashier has gone Back and begun another sale.
      const { checkoutKey, givenUp } = memory.recall()
      if (checkoutKey === details.checkoutKey) {
        // Whoever paid for an earlier cart may come back for it. Until somebody pays by a link, it concerns nobody.
        const othersPayments = givenUp?.filter(({ isFromEarlierCart }) => isFromEarlierCart)
        memory.keep({ cart: [], givenUp: othersPayments?.map((payment) => ({ ...payment, heldNote: '' })) })
      }
      noteSoldCart(details.checkoutKey)
      catalogue.takeSold([
        ...cart,
        ...details.freeItems.map(({ variantId, quantity }) => ({ variant_id: variantId, quantity })),
      ])
      const saleFinished = finishSale({
        saleId: sold.saleId,
        storeId,
        cartItems: sold.cart,
        details: sold.details,
        actualPaymentMethod: sold.actualPaymentMethod,
        storeDetails,
        processedByName: user?.name ?? null,
        saleTimestamp: new Date(serverNow()).toISOString(),
        customerName: customer?.name ?? null,
        customerPhone: customer?.phone ?? null,
        currency,
      })
      await Promise.race([saleFinished, new Promise((resolve) => setTimeout(resolve, PRINT_TIMEOUT_MS))])
      if (memory.recall().cart.length > 0) {
        return notifyInfo(`The sale before this one is completed: ${formatPrice(details.total)}`)
      }
      const state: NewSaleState = {
        lastSale: { storeId, total: details.total, change: details.change ?? null, unscannedUnits },
      }
      navigate(NEW_SALE, { replace: true, state })
    } catch (failure) {
      console.error('Error completing transaction:', failure)
      const { code, message } = normalizeBackendError(failure)
      const isShortage = /insufficient_stock/i.test(message)
      const gone = goneUnits(message)
      const kept = memory.recall()
      if (gone && kept.checkoutKey === details.checkoutKey)
        memory.keep({ cart: withoutUnits(kept.cart, gone) })
      const stock = isShortage ? await catalogue.readStock(cart) : error?.stock
      const lacksGifts = !gone && stock && isShortOfGiftsAlone(sale, stock)
      setError({
        text: gone
          ? `This sale could not be completed: ${gone.join(', ')} has been sold or packed meanwhile.`
          : isShortage
            ? lacksGifts
              ? GIFT_OUT_OF_STOCK
              : OUT_OF_STOCK
            : `Failed to complete transaction. ${isNetworkError(failure) ? '' : getErrorMessage(failure, '')}`.trim(),
        isUnanswered: !code || isUnanswered(failure),
        lacksUnit: gone !== undefined,
        stock: lacksGifts ? stock : undefined,
      })
      // Prices or offers may have changed. Without a response the sale may be committed, so it must be resent unchanged.
      if (!isShortage && code === REFUSED)
        void queryClient.invalidateQueries({ queryKey: [storeId, 'checkout'] })
      throw failure
    }
  }
  return { completeSale, error }
}
