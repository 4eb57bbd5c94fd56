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
  ]) {
    expect(renderToStaticMarkup(hintFor(name)), name).toContain('or it counts twice')
  }
  expect(hintFor('Office Supplies')).toBe(false)
})
