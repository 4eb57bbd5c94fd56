/*
 * Exercises the pure cart functions with one product, a mug of which three are in stock, varied
 * per case. Adding and setting a quantity yield either a new cart or a refusal, and the tables
 * compare that whole result. The later tests cover what depends on catalogue stock, such as
 * refreshed prices, shortages and gifts, and then how a variant is worded on screen and on
 * receipts.
 */
import { expect, test } from 'vitest'
import { type CartItem, fullName } from '@/services/checkout/cart'
import type { FreeLine } from '@/services/checkout/sale-payload'
import { addToCart, asListed, giftsInStock, setQuantity, shortages, variantText } from './cart-rules'

/**
 * Serves both as a cart line and as a catalogue row, so its quantity of 1 and its stock of 3
 * matter in different roles.
 */
const mug = (more: Partial<CartItem> = {}) =>
  ({ variant_id: 'mug', name: 'Mug', stock: 3, tracking_mode: 'quantity', quantity: 1, ...more }) as CartItem
const NO_MORE = { refusal: 'Cannot add more Mug. Maximum stock available: 3' }
const coded = { tracking_mode: 'barcode' } as const

// Exactly zero stock refuses a first unit, while a negative count lets it through. For coded goods
// the stock is not consulted: with 2 counted and 1 scanned, a new code names the unscanned unit
// and the quantity stays 2.
test.each<[string, CartItem[], CartItem, object]>([
  ['a new line', [], mug(), { cart: [mug()] }],
  ['one more', [mug({ quantity: 2 })], mug(), { cart: [mug({ quantity: 3 })] }],
  ['more than the stock', [mug({ quantity: 3 })], mug(), NO_MORE],
  ['none in stock', [], mug({ stock: 0 }), { refusal: 'Mug is out of stock' }],
  ['a stock below zero', [], mug({ stock: -1 }), { cart: [mug({ stock: -1 })] }],
  [
    'a piece with its own code, whatever the stock says',
    [mug({ ...coded, quantity: 3, scannedBarcodes: ['A', 'C', 'D'] })],
    mug(coded),
    { cart: [mug({ ...coded, quantity: 4, scannedBarcodes: ['A', 'C', 'D', 'B'] })] },
  ],
  [
    'the code of a piece that was counted without one',
    [mug({ ...coded, quantity: 2, scannedBarcodes: ['A'] })],
    mug(coded),
    { cart: [mug({ ...coded, quantity: 2, scannedBarcodes: ['A', 'B'] })] },
  ],
])('adding %s', (_, cart, row, expected) => {
  // Every case passes the code B, which is ignored unless the row is tracked by barcode. toEqual
  // skips undefined fields, so the cleared refused and before don't show.
  expect(addToCart(cart, row, 'B')).toEqual(expected)
})

// Without a catalogue row there is no limit, so 4 is accepted there and refused with the row's
// stock of 3.
test.each([
  [0, mug(), { cart: [] }],
  [3, mug(), { cart: [mug({ quantity: 3 })] }],
  [4, mug(), NO_MORE],
  [4, undefined, { cart: [mug({ quantity: 4 })] }],
  [
    Number.NaN,
    mug(),
    {
      refusal: 'Quantity not changed, as it was no number of pieces. To add a product, type into the search',
    },
  ],
  [
    1.5,
    mug(),
    {
      refusal: 'Not changed: Mug is sold in whole units. Price what you weigh or cut by 100 g or half a yard',
    },
  ],
])('setting a quantity of %f', (quantity, row, expected) => {
  expect(setQuantity([mug()], 'mug', quantity, row)).toEqual(expected)
})

test('a unit that was put back can be scanned again, and isn’t sold for the one that took its place', () => {
  const units = (...codes: string[]) => mug({ ...coded, quantity: codes.length, scannedBarcodes: codes })
  // Going from 2 to 1 keeps the first code and drops B, the last scanned.
  expect(setQuantity([units('A', 'B')], 'mug', 1, mug())).toEqual({ cart: [units('A')] })
})

test('a cart that waited shows the prices and the stock of today', () => {
  const shelves = new Map([['mug', mug({ price: 130, stock: 8 })]])
  // No shelf has the jar, so it keeps its own price and stock.
  const unlisted = mug({ variant_id: 'jar', price: 5 })
  expect(asListed([mug({ price: 100, quantity: 2 }), unlisted], shelves)).toEqual([
    mug({ price: 130, quantity: 2, stock: 8 }),
    unlisted,
  ])
})

test('a free line needs stock as well', () => {
  const shelves = new Map([['mug', mug()]])
  // Lines of one variant are summed: 2 + 1 just meets the stock of 3, and 3 + 1 exceeds it.
  expect(shortages([mug({ quantity: 2 }), mug()], shelves)).toEqual([])
  expect(shortages([mug({ quantity: 3 }), mug()], shelves)).toMatchObject([{ wanted: 4 }])
})

// The cart takes its units first and the gifts share the rest in order. With 1 bought of 3, the
// gift of 2 uses up the remainder and the gift of 1 is left out.
test.each<[string, number, number, number[]]>([
  ['the first two of three gifts', 1, 3, [2]],
  ['one of them', 1, 2, [1]],
  ['a gift of which the cart takes the last', 3, 3, []],
  ['all of them', 1, 9, [2, 1]],
])('what is left of the stock gives %s', (_, bought, stock, given) => {
  const gift = (quantity: number) => ({ variantId: 'mug', quantity }) as FreeLine
  const gifts = giftsInStock([mug({ quantity: bought })], [gift(2), gift(1)], new Map([['mug', stock]]))
  expect(gifts.map(({ quantity }) => quantity)).toEqual(given)
})

// "Default" is dropped just for products without variants; a real variant of that name keeps it.
test.each<[Partial<CartItem>, string]>([
  [{ has_variants: true, variant_name: 'Red', variant_attributes: { condition: 'new' } }, 'Red'],
  [{ has_variants: true, variant_name: 'Red', variant_attributes: { Fit: 'slim' } }, 'Red · Fit: slim'],
  [{ has_variants: true, variant_name: 'Default', variant_attributes: {} }, 'Default'],
  [{ has_variants: false, variant_name: 'Large' }, 'Large'],
  [{ has_variants: false, variant_name: 'Default' }, ''],
])('the variant %j reads "%s"', (line, text) => {
  expect(variantText(mug(line))).toBe(text)
})

test.each<[Partial<CartItem>, string]>([
  [{ variant_name: 'L', variant_attributes: { condition: 'new', gtin: '4006381333931' } }, 'Mug, L'],
  [
    { variant_name: 'L / Red', variant_attributes: { Size: 'L', Colour: 'Red', condition: 'new' } },
    'Mug, L, Red',
  ],
  [{ variant_name: 'Default', variant_attributes: { condition: 'new' } }, 'Mug'],
])('receipts name the variant %j "%s"', (line, text) => {
  expect(fullName(mug({ name: 'Mug', ...line }))).toBe(text)
})
