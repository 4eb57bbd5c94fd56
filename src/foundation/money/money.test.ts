/*
 * Pins down how amounts are written and rounded, and how the list of choices differs from the
 * currencies that amounts know. It calls the pure functions directly, with no backend or page.
 */
import { expect, test } from 'vitest'
import { CURRENCIES, getCurrencySymbol } from './currencies.ts'
import { CURRENCY_LIST } from './currency-list.ts'
import { type CurrencyDescriptor, formatMoney, type MoneyOptions, roundToCents } from './money.ts'

const of = (code: string, symbol = getCurrencySymbol(code)): CurrencyDescriptor => ({ code, symbol })

// Each row holds amount, currency, options and expected text. The sign is taken before rounding,
// so -0.001 gives -$0.00, whereas -0 is not below zero and gives $0.00. Anything but a finite
// number, even the text '12', shows as zero.
test.each<[unknown, CurrencyDescriptor, MoneyOptions | undefined, string]>([
  [1234.5, of('USD'), undefined, '$1,234.50'],
  [1234.5, of('KES'), undefined, 'KSh 1,234.50'],
  [-1234.5, of('KES'), undefined, '-KSh 1,234.50'],
  [-5, of('USD'), undefined, '-$5.00'],
  [-5, of('EUR'), { symbolPosition: 'after' }, '-5.00€'],
  [10, of('CHF'), { symbolPosition: 'after' }, '10.00 CHF'],
  [10, of('USD', ''), undefined, 'USD 10.00'],
  [10, of('USD'), { showCode: true }, '$10.00 USD'],
  [1234.56, of('USD'), { decimals: 0 }, '$1,235'],
  [150000, of('JPY'), { decimals: 0 }, '¥150,000'],
  [-1.2345, of('KWD'), { decimals: 3 }, '-KD 1.235'],
  [0.0005, of('BHD'), { decimals: 3 }, 'BHD 0.001'],
  [10, of('BGN'), undefined, 'лв10.00'],
  [10, of('ZAR'), undefined, 'R10.00'],
  [10, of('BRL'), undefined, 'R$ 10.00'],
  [-0.001, of('USD'), undefined, '-$0.00'],
  [-0, of('USD'), undefined, '$0.00'],
  [Number.NaN, of('USD'), undefined, '$0.00'],
  [undefined, of('USD'), undefined, '$0.00'],
  ['12', of('USD'), undefined, '$0.00'],
])('%s in %o with %o is %s', (amount, currency, options, text) => {
  expect(formatMoney(amount, currency, options)).toBe(text)
})

test('amounts and choices know the same currencies but for two', () => {
  const listed = CURRENCY_LIST.map(({ code }) => code)
  // Both counts are 155 because the list gains one code and loses one.
  expect([Object.keys(CURRENCIES).length, listed.length]).toEqual([155, 155])
  expect(listed.filter((code) => !CURRENCIES[code])).toEqual(['SVC'])
  expect(Object.keys(CURRENCIES).filter((code) => !listed.includes(code))).toEqual(['KPW'])
  expect(getCurrencySymbol('SVC')).toBe('SVC')
})

// 1.005 * 100 is 100.49999999999999 as a float, which Math.round alone would take down to 100. Cut
// to 15 digits it is 100.5, which rounds to 101 and gives 1.01.
test('half a cent goes up', () => {
  expect([1.005, 2.675, 107.2, 7 * 0.305, 11 * 0.365].map(roundToCents)).toEqual([
    1.01, 2.68, 107.2, 2.14, 4.02,
  ])
})
