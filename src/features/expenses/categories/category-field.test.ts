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
  ]) {
    expect(renderToStaticMarkup(hintFor(name)), name).toContain('or it counts twice')
  }
  for (const name of ['', 'Rent & Lease', 'Utilities', 'Marketing & Advertising', 'Displays & Merchandising'])
    expect(hintFor(name), name).toBe(false)
})
