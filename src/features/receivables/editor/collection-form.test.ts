/*
 * Checks the rules of the collection form without rendering it: totals, the generated description,
 * the refusals with their messages, and the tax rate that an existing invoice opens with.
 */
import { expect, test } from 'vitest'
import {
  type CollectionFormValues,
  collectionSchema,
  invoiceTotals,
  newLine,
  taxRateOf,
  toFormValues,
} from './collection-form'

const line = (quantity: number, unit_price: string) => ({
  ...newLine(false),
  description: 'Fee',
  quantity,
  unit_price,
})
/**
 * Everything is valid here except the amount and the description, which stay blank. A case without
 * lines must therefore supply both, or expect their messages.
 */
const parse = (changes: Partial<CollectionFormValues>) =>
  collectionSchema.safeParse({
    ...toFormValues('2029-12-01'),
    customer_id: 'c',
    due_date: '2030-01-01',
    ...changes,
  })

test('an invoice is its lines plus the tax, and is named after them', () => {
  const lines = [line(2, '25'), line(1, '10')]
  expect(invoiceTotals({ lines, tax_rate: 16 })).toEqual({ subtotal: 60, tax: 9.6, total: 69.6 })
  expect(invoiceTotals({ lines, tax_rate: -5 }).tax).toBe(0)
  const books = { lines: [line(2, '1160')], tax_rate: 16 }
  // With tax included, 2 × 1160 = 2320 is already the total, and 2320 / 1.16 leaves 2000 before
  // tax.
  expect(invoiceTotals(books, true)).toEqual({ subtotal: 2000, tax: 320, total: 2320 })
  expect(parse({ lines }).data).toMatchObject({
    description: 'Invoice — 2 item(s)',
    collection_type_id: null,
  })
  const edited = parse({ lines: [...lines, line(1, '5')], description: 'Invoice — 2 item(s)' })
  expect(edited.data?.description).toBe('Invoice — 3 item(s)')
})

// Messages are compared as a complete list in order. In the case with a price of -20 the total is
// still 30, so only the price is refused.
test.each<[Partial<CollectionFormValues>, string[]]>([
  [
    { customer_id: '', due_date: '' },
    ['Customer is required', 'Due date is required', 'Amount is required', 'Description is required'],
  ],
  [{ amount: '0', description: 'Beans' }, ['Amount must be greater than 0']],
  [{ lines: [newLine(true)] }, ['Pick a product', 'Invoice total must be greater than 0']],
  [{ lines: [line(1, '5'), line(0, '')] }, ['Qty must be > 0', 'Invalid price']],
  [{ lines: [line(1, '50'), line(1, '-20')] }, ["Take it off another line's price"]],
  [
    { lines: [line(1.5, '80'), { ...line(1.5, '80'), is_product: true, variant_id: 'hour' }] },
    ['Whole units only'],
  ],
])('%j is refused', (changes, messages) => {
  expect(parse(changes).error?.issues.map(({ message }) => message)).toEqual(messages)
})

// The first row shows that a stored rate is taken unchecked: 7.25 % of 9.99 rounds to 0.72, not
// 0.73.
test.each([
  [0.73, 7.25, 7.25],
  [1.6, null, 16],
  [0, null, null],
])(
  'an invoice of 9.99 and a tax of %d with the stored rate %s opens with %s',
  (tax_amount, tax_rate, rate) => {
    expect(taxRateOf({ amount: 9.99 + tax_amount, tax_rate, tax_amount })).toBe(rate)
  },
)
