/*
 * Checks the editing rules of the bulk grid as plain functions, with nothing rendered. One product
 * with two variants serves as the stored state, and most cases are altered copies of it. These go
 * through the search, the validation and the diff that a save sends, which all take cell values as
 * typed text. The last test runs a product through the reducer, where each step starts from a
 * state that an earlier one returned.
 */
import { expect, test } from 'vitest'
import {
  type BulkProductGroup,
  type BulkVariantRow,
  changesOf,
  isSought,
  problemOf,
} from './bulk-products.ts'
import { type BulkState, bulkReducer, type Change } from './bulk-state.ts'

/**
 * Numbers are text here, as in the grid's inputs, while `counts` and `raises` are real numbers.
 * The SKU derives from the id, so variant `m` gets `M`.
 */
const variant = (variant_id: string, rest: Partial<BulkVariantRow> = {}): BulkVariantRow => ({
  ...{ variant_id, is_default: false, variant_name: '', sku: variant_id.toUpperCase(), image: null },
  ...{ price: '10', cost_price: '4', stock: '7', threshold: '2', isCounted: false, counts: 0, raises: 3 },
  codes: [],
  ...rest,
})
/**
 * Two variants, so that a case which edits one also shows that the other is left out of the
 * result.
 */
const SHIRT: BulkProductGroup = {
  ...{ product_id: 'p', has_variants: true, name: 'Shirt', brand: '', condition: 'new', is_active: true },
  ...{ category_id: 'c', subcategory_id: null, is_online_enabled: true, primary_media_url: null },
  variants: [variant('s', { is_default: true }), variant('m')],
}
/**
 * Only `m` differs from `SHIRT`; `s` has equal values, so an expected list with just `m` proves
 * that unchanged variants aren't sent.
 */
const withVariant = (changes: Partial<BulkVariantRow>): BulkProductGroup => ({
  ...SHIRT,
  variants: [variant('s', { is_default: true }), variant('m', changes)],
})

test.each([
  ['', true],
  ['m shirt', true],
  ['4006381333931', true],
  ['4006381333930', false],
  // A spreadsheet has dropped the first zero, and an old list has the number that the book had before its barcode.
  ['0614141000005', true],
  ['9780804429573', true],
])('what is counted is found by its name, SKU or barcode: "%s"', (search, isFound) => {
  // The null must be passed over without ending the search. The last code is a ten-digit book
  // number: its first nine digits, with 978 before them and a new check digit, give 9780804429573.
  const codes = ['4006381333931', null, '614141000005', '080442957X']
  expect(isSought(withVariant({ codes }), search)).toBe(isFound)
})

/**
 * The stored texts '10' and '4' as numbers. Both are expected as soon as either price is sent, so
 * changing the price alone still carries the old cost.
 */
const prices_shown = { price: 10, cost_price: 4 }
// Each case has the edited product, the expected product fields and the expected variants. The
// condition is edited on the product but expected on every variant. A stock goes by `counts`, not
// by its text: '7' over a stored '7' is still sent once `counts` is 2. '1.250' is 1250 as a stock,
// -3 becomes 0, and an empty cost becomes 0.
test.each<[BulkProductGroup, object, object[]]>([
  [{ ...SHIRT, name: ' Tee ', brand: ' ' }, { name: 'Tee', brand: null }, []],
  [{ ...SHIRT, is_active: false, category_id: null }, { is_active: false, category_id: null }, []],
  [
    { ...SHIRT, condition: 'used' },
    {},
    [
      { id: 's', condition: 'used' },
      { id: 'm', condition: 'used' },
    ],
  ],
  [
    withVariant({ price: ' 12.5 ', cost_price: '' }),
    {},
    [{ id: 'm', price: 12.5, cost_price: 0, prices_shown }],
  ],
  [withVariant({ price: '1,250' }), {}, [{ id: 'm', price: 1250, prices_shown }]],
  [
    withVariant({ stock: '9', counts: 1, threshold: '2.7' }),
    {},
    [{ id: 'm', stock: 9, stock_shown: 7, raises_shown: 3, held_shown: 0, threshold: 2 }],
  ],
  [
    withVariant({ stock: '7', counts: 2 }),
    {},
    [{ id: 'm', stock: 7, stock_shown: 7, raises_shown: 3, held_shown: 0 }],
  ],
  [
    withVariant({ stock: '1.250', counts: 1 }),
    {},
    [{ id: 'm', stock: 1250, stock_shown: 7, raises_shown: 3, held_shown: 0 }],
  ],
  [
    withVariant({ stock: '-3', counts: 1 }),
    {},
    [{ id: 'm', stock: 0, stock_shown: 7, raises_shown: 3, held_shown: 0 }],
  ],
  [withVariant({ variant_name: 'M', sku: ' TEE-M ' }), {}, [{ id: 'm', name: 'M', sku: 'TEE-M' }]],
])('a save sends what was changed and nothing else: %#', (now, product, variants) => {
  // Comes first because the diff is meant for input that passes validation, so each case must be
  // free of problems.
  expect(problemOf({ now, stored: SHIRT })).toBeNull()
  expect(changesOf({ now, stored: SHIRT })).toEqual({ product, variants })
})

// The same text can be fine in one field and wrong in another: '1.250' is refused as a price,
// though it is a valid stock above. An empty price is refused too, while an empty cost is not.
test.each<[BulkProductGroup, string]>([
  [{ ...SHIRT, name: '  ' }, 'The name is missing'],
  [withVariant({ price: 'ten' }), 'The price is no number'],
  [withVariant({ price: '' }), 'The price is no number'],
  [withVariant({ price: '-1' }), 'The price is below 0'],
  [withVariant({ price: '1.250' }), 'The price can have at most 2 decimals'],
  [withVariant({ cost_price: '-1' }), 'The cost is below 0'],
  [withVariant({ sku: ' ' }), 'The SKU is missing'],
  [withVariant({ stock: 'many' }), 'The stock is no number'],
  [withVariant({ stock: '' }), 'The stock is missing. Enter 0 if there is none.'],
  [withVariant({ stock: '01234565' }), 'The stock looks like a barcode. Enter how many there are.'],
])('what can not be saved is named: %#', (now, problem) => {
  expect(problemOf({ now, stored: SHIRT })).toBe(problem)
  // An old mistake doesn't hold up other changes.
  if (now.name.trim()) expect(problemOf({ now: { ...now, brand: 'Loom' }, stored: now })).toBeNull()
})

test('a product counts as changed while it differs from what is stored', () => {
  const opened: BulkState = { groups: [SHIRT], stored: new Map(), refusals: new Map(), stocks: new Map() }
  const change = (
    state: BulkState,
    changes: Partial<BulkProductGroup>,
    type: 'change' | 'store' = 'change',
  ) => {
    // Spreading over existing keys keeps their order, which matters because the reducer compares
    // products by their JSON text.
    const apply: Change = (now) => ({ ...now, ...changes })
    return bulkReducer(state, { type, productId: 'p', change: apply })
  }

  const renamed = change(opened, { name: 'Tee' })
  // The stored copy appears with the first difference and goes again once the old name is typed
  // back.
  expect([...renamed.stored.keys()]).toEqual(['p'])
  expect(change(renamed, { name: 'Shirt' }).stored.size).toBe(0)

  // A picture is stored by itself, whether or not there are other changes.
  expect(change(opened, { primary_media_url: '/a.png' }, 'store').stored.size).toBe(0)
  const pictured = change(renamed, { primary_media_url: '/a.png' }, 'store')
  // The picture is in the stored copy as well, but the name there is still Shirt, so only the
  // rename is left to save.
  expect(pictured.stored.get('p')).toEqual({ ...SHIRT, primary_media_url: '/a.png' })

  // What is typed during a save stays a change.
  const sent = renamed.groups
  const typedOn = change(renamed, { brand: 'Loom' })
  expect(bulkReducer(renamed, { type: 'saved', sent }).stored.size).toBe(0)
  // The stored copy is now the product as it was sent, with the name Tee, so only the brand
  // remains a change.
  expect(bulkReducer(typedOn, { type: 'saved', sent }).stored.get('p')).toEqual(sent[0])

  const refused = bulkReducer(renamed, { type: 'refused', productId: 'p', reason: 'Taken' })
  expect(refused.refusals.get('p')).toBe('Taken')
  // An error belongs to the values that were refused, so the next edit of that product clears it.
  expect(change(refused, { name: 'Top' }).refusals.size).toBe(0)
})
