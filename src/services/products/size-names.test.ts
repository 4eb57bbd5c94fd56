/*
 * Checks that listings such as "Polo - S" and "Polo - M" give the shared name "Polo", and
 * undefined where the names are all alike, differ or are nothing but the size.
 */
import { expect, test } from 'vitest'
import { nameOfSizes } from './size-names.ts'

test.each([
  ['Polo', 'Polo - S|S', 'Polo - M|M'],
  ['Polo', 'Polo (S, Red)|S / Red', 'Polo, M, Red|M / Red'],
  ['Tea (green)', 'Tea (green), 2.5 kg|2.5 kg', 'Tea (green), 1 kg|1 kg'],
  [undefined, 'Polo|S', 'Polo|M'],
  [undefined, 'Polo S|S', 'Shirt M|M'],
  [undefined, 'S|S', 'M|M'],
])('the product is %s where %s and %s are its sizes', (name, ...sizes) => {
  const listed = sizes.map((text) => {
    const [name = '', size] = text?.split('|') ?? []
    return { name, size }
  })
  expect(nameOfSizes(listed)).toBe(name)
})
