/*
 * Checks which hint texts hintFor yields for a category name, by rendering them to static markup
 * and searching it for a telling phrase. Names that have to get a hint are set against near misses
 * that must not, so a change to the patterns has to keep both sides. The name is passed as the
 * assertion's message, which tells in a loop which one failed.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { hintFor } from './category-field'

test('whoever makes what they sell reads where materials belong, under the names that they give them', () => {
  for (const name of [
    'Materials',
    'Wax and jars',
    'Candle supplies',
    'Jars',
    'Fragrance oils',
    'Flour',
    'Groceries',
    'Paper and toner',
    'Spare parts',
    'Office Supplies',
    'Green coffee',
    'Phones',
    'Chargers',
    'Furniture',
    'Bottled water',
  ]) {
    expect(renderToStaticMarkup(hintFor(name)), name).toContain('or it counts twice')
  }
  for (const name of [
    '',
    'Rent & Lease',
    'Utilities',
    'Marketing & Advertising',
    'Insurance',
    'Bank Fees & Charges',
    'Professional Services',
    'Travel & Transportation',
    'Repairs & Maintenance',
    'Equipment & Tools',
    'Storage & Handling',
    'Displays & Merchandising',
    'Phone bill',
  ]) {
    // hintFor returns false when no pattern matches, as for the empty name, so the markup falls
    // back to an empty string.
    const hint = hintFor(name)
    expect(hint ? renderToStaticMarkup(hint) : '', name).not.toContain('or it counts twice')
  }
})

test.each(['Cash to bank', 'Banking', 'Cash deposit', 'Takings'])(
  'whoever takes cash to the bank reads that it is no cost, as "%s"',
  (name) => expect(renderToStaticMarkup(hintFor(name))).toContain('from the till to the bank'),
)

test('whoever pays sales tax on reads that it is no cost, under the name that it has in their country', () => {
  for (const name of [
    'VAT',
    'BTW',
    'Omzetbelasting',
    'BTW-aangifte Q4',
    'MwSt.',
    'USt',
    'Umsatzsteuer',
    'TVA',
    'Pago de IVA',
    'Moms',
    'Købsmoms',
    'Momsafregning',
    'Vorsteuer',
  ]) {
    const hint = renderToStaticMarkup(hintFor(name))
    expect(hint, name).toContain('“Sales Tax Payable”')
    expect(hint, name).not.toContain('or it counts twice')
  }
  // These hold a tax name inside a longer word, such as “iva” in “Saliva” or “ust” in “Dust”, or
  // have “Moms” followed by “and”.
  for (const name of ['Saliva tests', 'Private label', 'Dust masks', 'Valves', 'Moms and babies']) {
    expect(renderToStaticMarkup(hintFor(name)), name).not.toContain('“Sales Tax Payable”')
  }
})
