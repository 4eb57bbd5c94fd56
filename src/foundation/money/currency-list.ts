/*
 * Builds the list of currencies offered for choice from the table that amounts use, adding SVC,
 * dropping KPW and preferring the names and symbols given here. Everything is computed once, when
 * the module loads.
 */
import { CURRENCIES, type CurrencyInfo } from '@/foundation/money/currencies'

export interface ListedCurrency extends CurrencyInfo {
  code: string
}

/** How the list of choices writes a currency where that differs from amounts. */
const NAMES: Record<string, string> = {
  BMD: 'Bermudan Dollar',
  PLN: 'Polish Zloty',
  PYG: 'Paraguayan Guarani',
  QAR: 'Qatari Rial',
}
/**
 * Goes before the symbol in CURRENCIES: BHD is listed as .د.ب, while getCurrencySymbol gives BHD
 * for amounts.
 */
const SYMBOLS: Record<string, string> = {
  AED: 'د.إ',
  BBD: '$',
  BHD: '.د.ب',
  BMD: '$',
  BND: '$',
  BSD: '$',
  DZD: 'دج',
  EGP: '£',
  FJD: '$',
  GYD: '$',
  IQD: 'ع.د',
  JOD: 'د.ا',
  KWD: 'د.ك',
  KYD: '$',
  LBP: 'ل.ل',
  LRD: '$',
  LYD: 'ل.د',
  MAD: 'د.م.',
  MUR: '₨',
  NAD: '$',
  NPR: '₨',
  OMR: 'ر.ع.',
  PEN: 'S/.',
  PKR: '₨',
  QAR: 'ر.ق',
  RSD: 'дин.',
  SAR: 'ر.س',
  SBD: '$',
  SCR: '₨',
  SDG: 'ج.س.',
  SRD: '$',
  SSP: '£',
  SYP: '£',
  TJS: 'ЅМ',
  TND: 'د.ت',
  TZS: 'TSh',
  UGX: 'USh',
  XCD: '$',
  YER: '﷼',
}

/** The currencies that a store can choose from. */
export const CURRENCY_LIST: ListedCurrency[] = Object.entries({
  ...CURRENCIES,
  SVC: { name: 'Salvadoran Colón', symbol: '₡' },
})
  .filter(([code]) => code !== 'KPW')
  .map(([code, { name, symbol }]) => ({
    code,
    name: NAMES[code] ?? name,
    symbol: SYMBOLS[code] ?? symbol,
  }))

/**
 * toSorted returns a new array, so CURRENCY_LIST keeps its own order. The sort sees the replaced
 * names.
 */
export const SORTED_CURRENCY_LIST = CURRENCY_LIST.toSorted((a, b) => a.name.localeCompare(b.name))
