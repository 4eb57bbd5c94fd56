import { keepPreviousData } from '@tanstack/react-query'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import type { Store } from '@/foundation/backend/records'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { CartItem } from '@/services/checkout/cart'
import { type ChosenOffers, EMPTY_CHECKOUT_TOTALS } from '@/services/checkout/totals'
import { refreshCheckoutTotals } from '@/services/checkout/totals-service'
import type { StoreCustomer } from '@/services/customers/customers-service'
import { useCatalogueChanges } from '../use-products'

interface TotalsInput {
  store: Store | null
  checkoutKey: string
  cart: CartItem[]
  offers: ChosenOffers
  customer: StoreCustomer | null
  /** The automatic tax service works out this store's tax. */
  isTaxAutomatic: boolean
  /** The inputs of the totals have loaded. */
  enabled: boolean
}

/** The sale's totals, always computed by the backend. */
export function useTotals({
  store,
  checkoutKey,
  cart,
  offers,
  customer,
  isTaxAutomatic,
  enabled,
}: TotalsInput) {
  const catalogue = useCatalogueChanges()
  const { appliedPromotions, appliedCampaigns, automationRule, giftCard } = offers
  const chosenOffers = [...appliedPromotions, ...appliedCampaigns, automationRule, giftCard].map(
    (offer) => offer?.id,
  )
  const answer = useStoreQuery(
    ['checkout', 'totals', checkoutKey, chosenOffers, isTaxAutomatic && [customer?.id, customer?.address]],
    async (storeId) => {
      const sums = await refreshCheckoutTotals({
        storeId,
        checkoutKey,
        cart,
        offers,
        storeCountry: store?.country ?? null,
        automaticTax: isTaxAutomatic
          ? {
              storeAddress: {
                line1: store?.full_address || store?.address,
                city: store?.city,
                country: store?.country,
              },
              customer,
            }
          : null,
      })
      catalogue.takePrices(sums.totals.newPrices)
      return sums
    },
    {
      enabled,
      staleTime: 0,
      placeholderData: keepPreviousData,
      // A sale whose answer got lost with the connection may have spent its gift card, and is resent as it was.
      refetchOnReconnect: ({ state }) => state.status === 'error',
    },
  )
  return {
    totals: answer.data?.totals ?? EMPTY_CHECKOUT_TOTALS,
    tax: answer.data?.tax ?? null,
    /** The tax service gave none, so the totals have the store's own rate. */
    lacksTaxQuote: isTaxAutomatic && answer.data?.tax === null,
    /** The totals match the current selection. */
    isCurrent: enabled && answer.isSuccess && !answer.isPlaceholderData && !answer.isFetching,
    /** Why there are none. */
    totalsFailure: answer.isError ? getErrorMessage(answer.error, '') : null,
    retryTotals: () => void answer.refetch(),
  }
}
