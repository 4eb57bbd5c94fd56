/*
 * Pins which option comes first for a search, since that is the one Enter takes. Every search has
 * a near miss that stands earlier in the list, so keeping the list's order would fail.
 */
import { expect, test } from 'vitest'
import { findOptions } from './find-options'

/**
 * The second column serves as both value and only keyword, so a search can hit the code as well as
 * the label.
 */
const GOODS = [
  ['Adapter', 'CH-10'],
  ['Charger', 'CH-1'],
  ['Emulsion White — 0.75 L', 'EM-075'],
  ['Emulsion White — 5 L', 'EM-5'],
  ['Decaf Latte', 'LAT-D'],
  ['Latte', 'LAT'],
  ['Ball Valve — 1/4"', 'BV-14'],
  ['Ball Valve — 1"', 'BV-1'],
  ['Trousers — 32 / 34', 'TR-1'],
  ['Trousers — 34 / 32', 'TR-2'],
  ['Duracell AA 4-pack', 'AA-4'],
  ['Duracell AA Alkaline', 'AA'],
  ['Gloves, box of 100 — S', 'GL-1'],
  ['Gloves, box of 100 — L', 'GL-2'],
  ['Backpack 50 L — S', 'BP-1'],
  ['Backpack 50 L — L', 'BP-2'],
  ["Men's T-Shirt — S", 'TS-1'],
  ["Men's T-Shirt — M", 'TS-2'],
  ["Men's T-Shirt — XL", 'TS-3'],
  ['Leggings maat S doos 10', 'LE-1'],
  ['Leggings maat L doos 10', 'LE-2'],
  ['Cooking Oil 10 L', 'CO-1'],
  ['Cooking Oil 1L', 'CO-2'],
  ['Copy Paper A4 Box 5 Reams', 'PA-1'],
  ['Copy Paper 80 g A4 Ream', 'PA-2'],
  ['Mary Kamau (m.kamau@mail.test)', 'C-1'],
  ['Mary Mwangi (mwangi@mail.test)', 'C-2'],
].map(([label = '', sku = '']) => ({ value: sku, label, keywords: [sku] }))

// "ch-1" also begins CH-10, yet the exact code has to win. "5l" must find "5 L" across the space,
// and not the end of "0.75 L". "trousers 34 32" depends on the order of the words.
test.each([
  ['ch-1', 'Charger'],
  ['emulsion 5l', 'Emulsion White — 5 L'],
  ['latte', 'Latte'],
  ['duracell', 'Duracell AA Alkaline'],
  ['ball valve 1', 'Ball Valve — 1"'],
  ['trousers 34 32', 'Trousers — 34 / 32'],
  ['backpack l', 'Backpack 50 L — L'],
  ['gloves l', 'Gloves, box of 100 — L'],
  ['gloves, box of 100 l', 'Gloves, box of 100 — L'],
  ['t-shirt m', "Men's T-Shirt — M"],
  ['tshirt xl', "Men's T-Shirt — XL"],
  ['leggings l doos', 'Leggings maat L doos 10'],
  ['cooking oil 1 l', 'Cooking Oil 1L'],
  ['copy paper a4 ream', 'Copy Paper 80 g A4 Ream'],
  ['mary m', 'Mary Mwangi (mwangi@mail.test)'],
])('"%s" and Enter takes %s', (search, label) => {
  // With no match the label is undefined, and the case fails on the comparison.
  expect(findOptions(GOODS, search)[0]?.label).toBe(label)
})
