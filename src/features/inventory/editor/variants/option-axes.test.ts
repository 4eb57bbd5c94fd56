/*
 * Checks how typed options become variant rows: which options count, the order of the
 * combinations, which existing rows are reused and which are reported as lost. The helpers pass
 * typed text through `usableAxes`, so trimming and splitting are tested along with the matching.
 * Rows start from a blank variant and carry a fixed key, by which a lost one is recognised.
 */
import { expect, test } from 'vitest'
import { countCombinations, generateVariants, usableAxes, variantNames } from './option-axes'
import { blankVariant, type VariantRow } from './variants-form'

const axes = (...typed: [string, string][]) => usableAxes(typed.map(([name, values]) => ({ name, values })))
const row = (key: string, variant_attributes: Record<string, string>, more: Partial<VariantRow> = {}) => ({
  ...blankVariant(false),
  key,
  variant_attributes,
  ...more,
})
const names = (rows: readonly VariantRow[]) => rows.map(({ name }) => name)

test('options need a name and a value; the last one changes fastest', () => {
  // Color is trimmed and keeps 2 values, since empty pieces between commas are dropped. Cut has no
  // value and the last option no name, so neither counts: 2 × 3 = 6.
  const chosen = axes([' Color ', ',Red,, Blue,'], ['Size', 'S, M, L'], ['Cut', ' , '], ['', 'Wide'])
  expect(countCombinations(chosen)).toBe(6)
  const { rows } = generateVariants([], chosen)
  expect(names(rows)).toEqual(['Red / S', 'Red / M', 'Red / L', 'Blue / S', 'Blue / M', 'Blue / L'])
  // No row was the default before, so the first one becomes it.
  expect(rows.map(({ is_default }) => is_default)).toEqual([true, false, false, false, false, false])
  expect(rows[5]?.variant_attributes).toEqual({ Color: 'Blue', Size: 'L' })
  expect(countCombinations(axes(['', 'Red']))).toBe(0)
})

test('a row that stands for a combination keeps all it holds, units included', () => {
  const red = row(
    'red',
    { Color: 'Red', condition: 'used' },
    { id: 'v1', sku: 'R', name: 'Cherry', price: 9, scannedBarcodes: ['U1'], is_default: true },
  )
  const { rows, dropped } = generateVariants([red], axes(['Color', 'Red, Green']))
  // Only the options in use are compared, so `condition` does not prevent the match. The name
  // Cherry stays as well, because the generated name fills in only for a blank one.
  expect(rows[0]).toEqual(red)
  expect(rows[1]).toMatchObject({ name: 'Green', sku: '', is_default: false })
  expect(dropped).toEqual([])
})

// Each case gives the rows present and the keys expected as lost. When two rows with data share a
// combination, the later one takes the place and the earlier is lost. An empty row does not push
// out one with data, so the last case loses nothing.
test.each<[string, VariantRow[], string[]]>([
  ['a saved row of another option', [row('a', { Color: 'Red' }, { id: 'v1' })], ['a']],
  ['nothing of the same option in small letters', [row('a', { size: 's' }, { id: 'v1' })], []],
  ['a row with a name alone', [row('a', {}, { name: 'Mine' })], []],
  ['a code typed already', [row('a', {}, { barcode: '12345678' })], ['a']],
  ['units received already', [row('a', {}, { scannedBarcodes: ['U1'] })], ['a']],
  [
    'two rows of one combination',
    [row('a', { Size: 'S' }, { sku: 'A' }), row('b', { Size: 'S' }, { sku: 'B' })],
    ['a'],
  ],
  ['an empty row after one with data', [row('a', { Size: 'S' }, { sku: 'A' }), row('b', { Size: 'S' })], []],
])('asks about what would be lost: %s', (_, present, lost) => {
  const { dropped } = generateVariants(present, axes(['Size', 'S, M']))
  expect(dropped.map(({ key }) => key)).toEqual(lost)
})

test('an option in another spelling is the same one', () => {
  const red = row('red', { Color: 'Red' }, { id: 'v1' })
  // Both spellings lead to the same `optionKey`, so the saved row is found for Red and only Blue
  // is new.
  const { rows, dropped } = generateVariants([red], axes(['Colour', 'Red, Blue']))
  expect([rows.map(({ id }) => id), dropped]).toEqual([['v1', undefined], []])
})

test('sizes without options are known by their names', () => {
  const added = row('added', {}, { id: 'v1', name: 'XL / Red' })
  const imported = row('imported', {}, { id: 'v2', name: 'l/red' })
  // Its options count, not its name: it belongs to L / Blue although it is called L / Green.
  const generated = row('generated', { Size: 'L', Color: 'Blue' }, { id: 'v3', name: 'L / Green' })
  const other = row('other', {}, { id: 'v4', name: 'Default' })
  const { rows, dropped } = generateVariants(
    [added, imported, generated, other],
    axes(['Size', 'L, XL'], ['Color', 'Green, Red, Blue']),
  )
  // The order is L / Green, L / Red, L / Blue, then the same colours for XL. Case and spaces are
  // ignored in names, so "l/red" takes the second place and "XL / Red" the fifth.
  expect(rows.map(({ id }) => id)).toEqual([undefined, 'v2', 'v3', undefined, 'v1', undefined])
  expect(dropped).toEqual([other])
})

test('a value typed twice does not use one saved variant twice', () => {
  // "S, S" gives the same combination twice. The second gets a new row without an id; otherwise
  // two rows would stand for the saved variant v1.
  const { rows } = generateVariants([row('a', { Size: 'S' }, { id: 'v1' })], axes(['Size', 'S, S']))
  expect(rows.map(({ id }) => id)).toEqual(['v1', undefined])
})

test('names every dropped variant: by its name, else by its SKU', () => {
  // The SKU steps in when the name is empty or only blanks, and "unnamed" when both are.
  const rows = [...'ABCDEFGH'].map((name) => ({ name, sku: '' }))
  expect(variantNames([...rows, { name: ' ', sku: 'T-9' }, { name: '', sku: '' }])).toBe(
    'A, B, C, D, E, F, G, H, T-9, unnamed',
  )
})
