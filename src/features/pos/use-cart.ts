import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { newId } from '@/foundation/runtime/new-id'
import { useCurrentStore } from '@/foundation/store/use-store'
import { checkBarcodeAvailability } from '@/services/products/barcode-units'
import type { TillProduct } from '@/services/products/till-products'
import { followSoldCarts, isSoldCart, type KeptSale, useSaleMemory } from './cart-memory'
import {
  addToCart,
  asListed,
  type CartAddition,
  type CartChange,
  holdsUnit,
  setQuantity,
  unitsIn,
} from './cart-rules'
import { indexOf } from './product-index'
import { useCatalogueChanges } from './use-products'

type Lines = Pick<KeptSale, 'cart' | 'latest' | 'checkoutKey' | 'wasAtCheckout'>

interface CartSurroundings {
  products: readonly TillProduct[]
  /** Whether the till is still on the screen. */
  isOpen: RefObject<boolean>
  onRefusal: (text: string) => void
  /** A typed quantity was refused, perhaps by the click that opens the checkout. */
  onMiscount: (text: string) => void
  /** The row is sold by unit code, and no unit was scanned. */
  onScanNeeded: (name: string) => void
  /** Fewer are left than were scanned, so the last ones count as put back. */
  onPutBack: (unitCodes: string[]) => void
}

/** What had come for a cart as it was can pay for the changed one. The module came with the checkout. */
function freePayments(storeId: string, checkoutKey: string): void {
  import('@/services/checkout/till-payments')
    .then(({ stopPaymentWait }) => stopPaymentWait(storeId, checkoutKey, { leaves: true }))
    // They are free by themselves after some minutes.
    .catch(() => undefined)
}

/** The cart of the till. It outlives a reload, and it is empty once it is sold. */
export function useCart({
  products,
  isOpen,
  onRefusal,
  onMiscount,
  onScanNeeded,
  onPutBack,
}: CartSurroundings) {
  const { storeId } = useCurrentStore()
  const memory = useSaleMemory()
  const catalogue = useCatalogueChanges()
  const [sale, setSale] = useState<Lines>(memory.recall)
  const cart = useMemo(() => asListed(sale.cart, indexOf(products).byVariant), [sale.cart, products])
  // Scans arrive faster than the page renders, and each depends on the one before.
  const current = useRef(sale)
  // A scan is answered by the `add` of the cart that it was meant for.
  const [cartNumber, setCartNumber] = useState(0)
  const latestCart = useRef(cartNumber)

  function keep({ cart, latest, checkoutKey, wasAtCheckout }: Lines) {
    const earlier = current.current
    if (storeId && earlier.wasAtCheckout && earlier.checkoutKey && earlier.checkoutKey !== checkoutKey) {
      freePayments(storeId, earlier.checkoutKey)
    }
    current.current = { cart, latest, checkoutKey, wasAtCheckout }
    setSale(current.current)
    memory.keep(current.current)
  }

  // The next customer would pay for these goods too.
  const onSoldElsewhere = useEffectEvent(() => {
    const { checkoutKey } = current.current
    if (checkoutKey && isSoldCart(checkoutKey)) keep(memory.recall())
  })
  useEffect(() => followSoldCarts(onSoldElsewhere), [])

  function change(next: CartChange, variantId: string, refuse = onRefusal): boolean {
    if (next.refusal !== undefined) {
      refuse(next.refusal)
      // More may have come in since the catalogue was loaded: then the next try succeeds.
      void catalogue.readStock([{ variant_id: variantId }])
      return false
    }
    keep({ cart: next.cart, latest: variantId, checkoutKey: newId() })
    return true
  }

  /** Whether the unit with this code may go into the cart; says why not. */
  async function isFree(row: TillProduct, code: string): Promise<boolean> {
    try {
      const { available, item } = storeId
        ? await checkBarcodeAvailability(code, storeId)
        : { available: true, item: undefined }
      if (!available) {
        // A maker's code or an SKU is the same on all units.
        if (item) onRefusal(`Barcode ${code} is ${item.status}`)
        else onScanNeeded(row.name)
        return false
      }
    } catch {
      onRefusal('Failed to validate barcode. Please try again.')
      return false
    }
    if (!holdsUnit(current.current.cart, code)) return true
    onRefusal(`Barcode ${code} already in cart`)
    return false
  }

  return {
    cart,
    latest: sale.latest,

    /** Puts one more into the cart, or says which unit one there is; null if neither. */
    async add(row: TillProduct, unitCode?: string): Promise<CartAddition | null> {
      if (row.tracking_mode === 'barcode') {
        if (!unitCode) {
          onScanNeeded(row.name)
          return null
        }
        if (!(await isFree(row, unitCode))) return null
      }
      if (latestCart.current !== cartNumber) {
        onRefusal(`Not added: ${row.name}. Its cart has been emptied.`)
        return null
      }
      // On a slow connection the cart may be at the checkout by now, or sold.
      if (!isOpen.current) {
        onRefusal(`Not added: ${row.name}. Scan it again.`)
        return null
      }
      const before = unitsIn(current.current.cart)
      if (!change(addToCart(current.current.cart, row, unitCode), row.variant_id)) return null
      return unitsIn(current.current.cart) > before ? 'added' : 'identified'
    },

    /** One of a product that was picked elsewhere, without a unit code. */
    addPicked(row: TillProduct): void {
      if (current.current.cart.some(({ variant_id }) => variant_id === row.variant_id)) return
      if (row.stock > 0) change(addToCart(current.current.cart, row), row.variant_id)
      else onRefusal(`${row.name} is out of stock`)
    },

    setQuantity(variantId: string, quantity: number, isTyped?: boolean): void {
      const row = indexOf(products).byVariant.get(variantId)
      const line = current.current.cart.find(({ variant_id }) => variant_id === variantId)
      const isChanged = change(
        setQuantity(current.current.cart, variantId, quantity, row, isTyped),
        variantId,
        onMiscount,
      )
      if (!isChanged) {
        // The notice is gone by the time that the last article is in the cart.
        const refused = Number.isInteger(quantity) ? `${quantity} wanted` : 'Whole units only'
        const cart = current.current.cart.map((one) => (one === line ? { ...one, refused } : one))
        keep({ ...current.current, cart })
      }
      const putBack = line?.scannedBarcodes?.slice(quantity)
      if (isChanged && quantity > 0 && putBack?.length) onPutBack(putBack)
    },

    /** The cart's idempotency key, regenerated on every change. */
    checkoutKey(): string {
      const checkoutKey = current.current.checkoutKey ?? newId()
      keep({ ...current.current, checkoutKey, wasAtCheckout: true })
      return checkoutKey
    },

    clear(): void {
      latestCart.current += 1
      setCartNumber(latestCart.current)
      keep({ cart: [] })
    },

    /** Follows the stored sale, which may have been completed after the cashier came Back from it. */
    recall: () => keep(memory.recall()),
  }
}
