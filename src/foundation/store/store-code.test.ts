/*
 * Checks the codes derived from long, short, accented and letterless names.
 */
import { expect, test } from 'vitest'
import { deriveStoreCode } from './store-code.ts'

// 'Café Olé' splits into CAF and OL, since É becomes a space; CF, then A, gives CFA.
test.each([
  ["Bob's Shop", 'BOBSSH'],
  ['My Shop', 'MYSHOP'],
  ['Ace', 'CAE001'],
  ['Ace Co', 'CAE001'],
  ['A1', 'AXX001'],
  ['12', 'XXX001'],
  ['Café Olé', 'CFA001'],
  ['  —  ', 'STO001'],
])('the store "%s" gets the code %s', (name, code) => {
  expect(deriveStoreCode(name)).toBe(code)
})
