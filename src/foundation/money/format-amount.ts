import { getCurrencySymbol } from '@/foundation/money/currencies'
import { DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'

/** An amount in a currency that isn't the open store's: one of another store, or the platform's own. */
export const formatAmount = (amount: number, code?: string | null, decimals = 2) =>
  formatMoney(amount, code ? { code, symbol: getCurrencySymbol(code) } : DEFAULT_CURRENCY, { decimals })
