/*
 * Pins down how amounts are read, how advice on unreadable ones is worded, and how amounts are
 * written, mostly in tables of a text, the decimals allowed and the result. Advice builds on
 * reading: a text gets it only when it isn't blank and `parseMoney` gives null. The tables expect
 * a default locale that begins decimals with a point; one test loads the module again to get the
 * other kind.
 */
import { expect, test, vi } from 'vitest'
import { moneyText, parseMoney, unreadAmount } from '@/ui/money-text'

test.each<[string, number, number | null]>([
  ['12', 2, 12],
  ['12.5', 2, 12.5],
  ['12,50', 2, 12.5],
  ['0.07', 2, 0.07],
  ['.5', 2, 0.5],
  ['5.', 2, 5],
  [' 1 234.50 ', 2, 1234.5],
  ['1,234.50', 2, 1234.5],
  ['1.234,50', 2, 1234.5],
  ['1,234,567', 2, 1234567],
  ['1,500', 2, 1500],
  ['0,500', 3, 0.5],
  ['1.500', 3, 1.5],
  ["1'234’567.50", 2, 1234567.5],
  ['$1,234.50', 2, 1234.5],
  ['KWD 1.250', 3, 1.25],
  ['-3.20', 2, -3.2],
  ['– 3.20  ', 2, -3.2],
  ['Ksh 1 234 567', 0, 1234567],
  ['Dec 5', 0, null],
  ['KES 1 234 567 ', 0, 1234567],
  ['-0', 2, 0],
  ['700', 0, 700],
  ['1.250', 0, 1250],
  ['￥３，８００', 2, 3800],
  ['٢٬٧٢٦٫٧٤', 2, 2726.74],
  ['۱۹۰', 0, 190],
  ['१२०.५०', 2, 120.5],
  ['₹1,25,000.50', 2, 125000.5],
  ['1,23,456', 2, 123456],
  // Finer than the currency, or no amount at all.
  ['1.500', 2, null],
  ['19.999', 2, null],
  ['7.5', 0, null],
  ['1,2,345', 2, null],
  ['12,34.5', 2, null],
  ['1.2.3', 2, null],
  ['15 20', 2, null],
  ['1e3', 2, null],
  ['12 apples', 2, null],
  ['.', 2, null],
  ['', 2, null],
])('reads %j with %i decimals as %j', (text, digits, amount) => {
  // `toBe` tells -0 from 0, so the "-0" row fails if the sign is ever put on a zero.
  expect(parseMoney(text, digits)).toBe(amount)
})

test('takes no decimals for thousands in a browser that writes them after a comma', async () => {
  // `isCommaDecimal` is worked out once, as the module loads. The cached copy must go and the mock
  // must stand before the import; afterwards the mock is no longer needed.
  vi.resetModules()
  const locale = vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1,5')
  const abroad = await import('@/ui/money-text')
  locale.mockRestore()
  const read = (text: string, digits: number) => abroad.parseMoney(text, digits)
  // Finer than a price may be, so it is asked about.
  expect(read('12,500', 2)).toBeNull()
  // The lone comma begins decimals here; without the mock this would be 7125.
  expect(read('7,125', 3)).toBe(7.125)
  // With no decimals to begin, the comma parts thousands in either kind of browser.
  expect(read('1,250', 0)).toBe(1250)
  expect(read('1,250.00', 2)).toBe(1250)
  expect(read('1.250,00', 2)).toBe(1250)
})

test.each([
  ['0.0445', 'Write “0.0445” with at most 2 decimals. Import it.'],
  ['1.250', 'Write “1.250” as a plain number, such as 1250 or 12.50'],
  ['12 apples', 'Write “12 apples” as a plain number, such as 1250 or 12.50'],
  ['12.5', undefined],
])('says how to write %j', (text, advice) => {
  // "1.250" gets the general advice because with 0 decimals it reads as 1250, so its meaning is
  // open. "0.0445" can't be thousands, so it is plainly too fine.
  expect(unreadAmount(text, 2, 'Import it.')).toBe(advice)
})

test.each<[number | null, number, string]>([
  [12.5, 2, '12.50'],
  [1.005, 2, '1.01'],
  [0.1 + 0.2, 2, '0.30'],
  [1234567.891, 3, '1234567.891'],
  [-4, 2, '-4.00'],
  [-0.001, 2, '0.00'],
  [80, 0, '80'],
  [null, 2, ''],
])('writes %j with %i decimals as %j', (amount, digits, text) => {
  // 1.005 becomes "1.005e2", which is 100.5 and rounds to 101 hundredths. -0.001 rounds to 0 units
  // and so loses its minus.
  expect(moneyText(amount, digits)).toBe(text)
})
