import { getCurrencySymbol } from '@/foundation/money/currencies'
import { formatMoney } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'

/** Formats an amount in a record's own currency, which need not be the open store's. */
export function useMoneyIn() {
  const { currencyCode, formatPrice } = useCurrency()
  return (code: string | null, amount: number) =>
    !code || code === currencyCode
      ? formatPrice(amount)
      : formatMoney(amount, { code, symbol: getCurrencySymbol(code) })
}
