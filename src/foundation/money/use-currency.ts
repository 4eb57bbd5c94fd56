/*
 * Hands the open store's currency from the provider to the components that show amounts, through a
 * React context read by one hook.
 */
import { createContext, use } from 'react'
import type { CurrencyDescriptor, MoneyOptions } from '@/foundation/money/money'

export interface CurrencyContextValue {
  currencyCode: string
  currencySymbol: string
  currencyName: string
  isLoading: boolean
  /** An amount in the open store's currency. */
  formatPrice(amount: unknown, options?: MoneyOptions): string
  currency: CurrencyDescriptor
  refreshCurrency(): Promise<void>
}

/**
 * Null stands for a missing provider, which the hook turns into an error instead of quietly
 * showing some default currency.
 */
export const CurrencyContext = createContext<CurrencyContextValue | null>(null)

export function useCurrency(): CurrencyContextValue {
  const context = use(CurrencyContext)
  if (!context) throw new Error('useCurrency must be used within a CurrencyProvider')
  return context
}
