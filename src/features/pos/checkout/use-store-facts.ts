import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getCustomPaymentProviders, hasCustomTaxProvider } from '@/services/checkout/custom-providers'
import { getIntegrationSettings, getPaymentSettings } from '@/services/settings/store-settings-service'
import { getTaxSettings } from '@/services/settings/tax-settings-service'

/** What the checkout has to know of the store, each read by itself: a failed one leaves the others. */
export function useStoreFacts() {
  const payments = useStoreQuery(['payment-settings'], getPaymentSettings)
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings)
  const providers = useStoreQuery(['payment-providers'], getCustomPaymentProviders)
  const integrations = useStoreQuery(['integration-settings'], getIntegrationSettings)
  const customTax = useStoreQuery(['custom-tax-provider'], hasCustomTaxProvider)
  return {
    paymentSettings: payments.data ?? null,
    /** Which methods there are is known, or can't be. */
    arePaymentsKnown: !payments.isPending && !providers.isPending,
    paymentsFailed: payments.isLoadingError,
    retryPayments: () => void payments.refetch(),
    taxSettings: taxes.data ?? null,
    customProviders: providers.data ?? [],
    isTaxAutomatic: integrations.data?.[0]?.avalara_enabled === true || customTax.data === true,
    isTaxKnown: !integrations.isPending && !customTax.isPending,
  }
}
