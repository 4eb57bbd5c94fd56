import type { StoreCurrency } from '@/foundation/money/store-currencies'

const rateOf = (currency?: StoreCurrency) =>
  (currency?.is_auto_conversion && currency.auto_conversion_rate) || currency?.exchange_rate

/** Converts an amount of the base currency. A target that is unknown or has no rate leaves it as it is. */
export function convertPrice(
  amount: number,
  fromCurrency: string,
  toCurrency: string,
  currencies: readonly StoreCurrency[],
) {
  const sameCurrency = {
    convertedPrice: amount,
    rate: 1,
    isAutoConverted: false,
    fromCurrency,
    toCurrency: fromCurrency,
  }
  if (fromCurrency === toCurrency) return sameCurrency
  const target = currencies.find((one) => one.currency_code === toCurrency)
  if (!target) {
    console.warn(`Currency ${toCurrency} not found in store currencies`)
    return sameCurrency
  }
  const rate = rateOf(target)
  if (!rate) return sameCurrency
  return {
    convertedPrice: amount * rate,
    rate,
    isAutoConverted: target.is_auto_conversion === true,
    fromCurrency,
    toCurrency,
  }
}

/** An amount of a rule's currency in the base currency; null without a usable rate, when the rule takes nothing off. */
export function toBaseAmount(
  amount: number,
  code: string | null,
  base: string,
  currencies: readonly StoreCurrency[],
) {
  const rate = !code || code === base ? 1 : rateOf(currencies.find((one) => one.currency_code === code))
  return rate && rate > 0 && Number.isFinite(rate) ? amount / rate : null
}
