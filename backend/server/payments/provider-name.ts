/**
 * The keys under which tables hold each payment provider's details.
 */
export type ProviderName = 'stripe' | 'paypal' | 'paystack' | 'mpesa'
