/*
 * Joins the steps of a checkout into one hook for the screen. The selected customer and the cart
 * decide the offers, the offers decide the totals, and the totals reprice the cart that is then
 * tendered. The sale memory lets the selected customer survive a return to the checkout.
 */
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { type CartItem, repriceCart } from '@/services/checkout/cart'
import { buildFreeItems } from '@/services/checkout/offers'
import { paymentEmail } from '@/services/checkout/payment-links'
import { availablePaymentMethods, sandboxProviders } from '@/services/checkout/tenders'
import { getAllCustomersForStore, type StoreCustomer } from '@/services/customers/customers-service'
import { heldSale, type TenderedSale, useSaleMemory } from '../cart-memory'
import { useOffers } from './use-offers'
import { useStoreFacts } from './use-store-facts'
import { useTender } from './use-tender'
import { useTotals } from './use-totals'

export const WALK_IN = 'walkin'
/**
 * One shared array, so the list keeps its identity between renders while no customers have loaded.
 */
const NOBODY: StoreCustomer[] = []

interface CheckoutInput {
  checkoutKey: string
  cartItems: CartItem[]
  /** Commits the sale and finishes it; rejects when it was refused. */
  onComplete: (sale: TenderedSale, customer: StoreCustomer | null) => Promise<void>
}

/** Everything that happens between the cart and the sale. */
export function useCheckout({ checkoutKey, cartItems, onComplete }: CheckoutInput) {
  const { store } = useCurrentStore()
  const { currency } = useCurrency()
  const memory = useSaleMemory()
  const { isTaxAutomatic, isTaxKnown, customProviders, ...facts } = useStoreFacts()
  const { paymentSettings } = facts

  const [selectedCustomer, selectCustomer] = useState(() => {
    const sale = memory.recall()
    // A held sale keeps the customer it was made for, ahead of the one remembered for the cart.
    return heldSale(sale)?.customerId ?? sale.customerId ?? WALK_IN
  })
  const customerQuery = useStoreQuery(['customers', 'all'], getAllCustomersForStore)
  const customers = customerQuery.data ?? NOBODY
  // Also null for an id that isn't in the list, as while the customers are still loading.
  const customerWith = (id: string) =>
    id === WALK_IN ? null : (customers.find((one) => one.id === id) ?? null)
  const customer = customerWith(selectedCustomer)
  const [typedEmail, setTypedEmail] = useState<string | null>(null)
  // Null means that nothing was typed. A field the cashier has emptied stays empty, while a
  // customer without an address falls back to the store's.
  const customerEmail = typedEmail ?? (customer?.email || store?.email || '')

  const offers = useOffers(checkoutKey, cartItems, selectedCustomer)
  // Totals wait for the offers and the tax settings, or they would be worked out from defaults.
  const sums = useTotals({
    store,
    checkoutKey,
    cart: cartItems,
    offers: offers.chosen,
    customer,
    isTaxAutomatic,
    enabled: offers.isSettled && isTaxKnown,
  })
  const cart = repriceCart(cartItems, sums.totals.newPrices)
  const freeItems = buildFreeItems(cart, offers.chosen.appliedPromotions)

  const region = { country: store?.country, currencyCode: currency.code }
  const methods = availablePaymentMethods(paymentSettings, region, customProviders)
  const tender = useTender({
    cart,
    figures: {
      checkoutKey,
      totals: sums.totals,
      tax: sums.tax,
      offers: offers.chosen,
      freeItems,
    },
    isCurrent: sums.isCurrent,
    methods,
    customProviders,
    paymentSettings,
    customerId: selectedCustomer,
    email: paymentEmail(customer?.email, customerEmail),
    // The sale names its own customer, which needn't be the one selected by the time it completes.
    onComplete: (sale) => onComplete(sale, customerWith(sale.customerId)),
  })

  return {
    ...facts,
    ...offers,
    ...sums,
    ...tender,
    cart,
    freeItems,
    customers,
    // A fetch that is already running is left to finish instead of being started over.
    readCustomersAgain: () => void customerQuery.refetch({ cancelRefetch: false }),
    customer,
    selectedCustomer,
    handleCustomerChange(id: string) {
      selectCustomer(id)
      memory.keep({ customerId: id })
      setTypedEmail(null)
      // Still the previous customer here, as the new selection shows only in the next render.
      offers.forgetCustomer(selectedCustomer !== WALK_IN)
    },
    customerEmail,
    setCustomerEmail: setTypedEmail,
    availablePaymentMethods: methods,
    selectedPaymentIsSandbox: sandboxProviders(paymentSettings).has(tender.selectedPayment),
    customProviderName: customProviders.find(({ id }) => id === tender.selectedPayment)?.name,
  }
}

export type Checkout = ReturnType<typeof useCheckout>
