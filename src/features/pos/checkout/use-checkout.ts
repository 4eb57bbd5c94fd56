import { useState } from 'react'
import { useAuth } from '@/foundation/use-auth'
import { useCurrency } from '@/foundation/use-currency'
import { useCurrentStore } from '@/foundation/use-store'
import { useStoreQuery } from '@/foundation/use-store-query'
import { type CartItem, repriceCart } from '@/services/checkout/cart'
import { getCustomPaymentProviders } from '@/services/checkout/custom-providers'
import { availablePaymentMethods, sandboxProviders, usesPaymentLink } from '@/services/checkout/tenders'
import { getAllCustomersForStore, type StoreCustomer } from '@/services/customers-service'
import { getIntegrationSettings, getPaymentSettings } from '@/services/store-settings-service'
import { getTaxSettings } from '@/services/tax-settings-service'
import { keepSale, type PaidTender, recallSale } from '../cart-memory'
import { useOffers } from './use-offers'
import { useTender } from './use-tender'
import { useTotals } from './use-totals'

export const WALK_IN = 'walkin'
const NOBODY: StoreCustomer[] = []

/** What the checkout has to know of the store, each read by itself: a failed one leaves the others. */
function useStoreFacts() {
  const customers = useStoreQuery(['customers', 'all'], getAllCustomersForStore)
  const payments = useStoreQuery(['payment-settings'], getPaymentSettings)
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings)
  const providers = useStoreQuery(['payment-providers'], getCustomPaymentProviders)
  const integrations = useStoreQuery(['integration-settings'], getIntegrationSettings)
  return {
    customers: customers.data ?? NOBODY,
    paymentSettings: payments.data ?? null,
    /** Which methods there are is known, or can't be. */
    arePaymentsKnown: !payments.isPending && !providers.isPending,
    taxSettings: taxes.data ?? null,
    customProviders: providers.data ?? [],
    isTaxAutomatic: integrations.data?.[0]?.avalara_enabled === true,
    isTaxKnown: !integrations.isPending,
  }
}

interface CheckoutInput {
  checkoutKey: string
  cartItems: CartItem[]
  /** Commits the sale of this cart and finishes it; rejects when it was refused. */
  onComplete: (tender: PaidTender, cart: CartItem[]) => Promise<void>
}

/** Everything that happens between the cart and the sale. */
export function useCheckout({ checkoutKey, cartItems, onComplete }: CheckoutInput) {
  const { user } = useAuth()
  const { store, storeId } = useCurrentStore()
  const { currency } = useCurrency()
  const facts = useStoreFacts()
  const { customers, paymentSettings, taxSettings, customProviders } = facts
  const owner = { userId: user?.id, storeId }
  const [paidBefore] = useState(() => {
    const kept = recallSale(owner)
    return kept.checkoutKey === checkoutKey ? kept.paid : undefined
  })

  const [selectedCustomer, selectCustomer] = useState(paidBefore?.customerId ?? WALK_IN)
  const [typedEmail, setTypedEmail] = useState<string | null>(null)
  const customer = customers.find(({ id }) => id === selectedCustomer) ?? null
  const customerEmail = typedEmail ?? (customer?.email || store?.email || '')

  const offers = useOffers(storeId, checkoutKey, cartItems, selectedCustomer)
  const sums = useTotals({
    store,
    checkoutKey,
    cart: cartItems,
    offers: offers.chosen,
    customer,
    isTaxAutomatic: facts.isTaxAutomatic,
    enabled: offers.isSettled && facts.isTaxKnown,
  })
  const cart = repriceCart(cartItems, sums.totals.newPrices)

  const region = { country: store?.country, currencyCode: currency.code }
  const methods = availablePaymentMethods(paymentSettings, region, customProviders)
  const tender = useTender({
    storeId,
    figures: {
      checkoutKey,
      totals: sums.totals,
      tax: sums.tax,
      taxRate: taxSettings?.default_tax_rate,
      offers: offers.chosen,
      freeItems: offers.freeItems,
    },
    isCurrent: sums.isCurrent,
    methods,
    paymentSettings,
    isLinkMethod: (method) => usesPaymentLink(method, customProviders),
    currency,
    customerId: selectedCustomer,
    customerEmail: customer?.email,
    typedEmail: customerEmail,
    paidBefore,
    onPaid: (paid) => keepSale(owner, { cart: cartItems, checkoutKey, paid }),
    commit: (paid) => onComplete(paid, cart),
  })

  return {
    ...offers,
    ...sums,
    ...tender,
    cart,
    customers,
    customer,
    selectedCustomer,
    handleCustomerChange(id: string) {
      selectCustomer(id)
      setTypedEmail(null)
      offers.forgetCustomer()
    },
    customerEmail,
    setCustomerEmail: setTypedEmail,
    taxSettings,
    paymentSettings,
    arePaymentsKnown: facts.arePaymentsKnown,
    availablePaymentMethods: methods,
    selectedPaymentIsSandbox: sandboxProviders(paymentSettings).has(tender.selectedPayment),
    customProviderName: customProviders.find(({ id }) => id === tender.selectedPayment)?.name,
  }
}

export type Checkout = ReturnType<typeof useCheckout>
