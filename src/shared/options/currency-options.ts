import { SORTED_CURRENCY_LIST } from '@/foundation/money/currency-list'

/** The currencies that a store can choose from, in the order of their names. */
export const CURRENCY_OPTIONS = SORTED_CURRENCY_LIST.map(({ code, name }) => ({
  value: code,
  label: `${code} — ${name}`,
}))
