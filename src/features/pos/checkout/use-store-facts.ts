/*
 * Runs five store queries side by side and boils their results down to plain values and flags, so
 * that the checkout needn't handle query states itself.
 */
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getCustomPaymentProviders, hasCustomTaxProvider } from '@/services/checkout/custom-providers'
import { getIntegrationSettings, getPaymentSettings } from '@/services/settings/store-settings-service'
import { getTaxSettings } from '@/services/settings/tax-settings-service'

/** The checkout's store settings, loaded separately so that one failure doesn't affect the rest. */
export function useStoreFacts() {
  const payments = useStoreQuery(['payment-settings'], getPaymentSettings)
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings)
  const providers = useStoreQuery(['payment-providers'], getCustomPaymentProviders)
  // Only the first entry is read below; an empty list or a missing flag counts as not automatic.
  const integrations = useStoreQuery(['integration-settings'], getIntegrationSettings)
  const customTax = useStoreQuery(['custom-tax-provider'], hasCustomTaxProvider)
  // Null and the empty list stand for both loading and failed, so the `Known` flags tell when to
  // rely on them.
  return {
    paymentSettings: payments.data ?? null,
    /** The payment methods have loaded, or failed to. */
    arePaymentsKnown: !payments.isPending && !providers.isPending,
    paymentsFailed: payments.isLoadingError,
    // Reloads the payment settings alone, not the custom providers.
    retryPayments: () => void payments.refetch(),
    taxSettings: taxes.data ?? null,
    customProviders: providers.data ?? [],
    isTaxAutomatic: integrations.data?.[0]?.avalara_enabled === true || customTax.data === true,
    isTaxKnown: !integrations.isPending && !customTax.isPending,
  }
}
