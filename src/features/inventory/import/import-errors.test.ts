/*
 * Checks what the merchant gets back from an import: messages for rejected rows, CSV files of
 * failed or skipped rows, and the corrections that were accepted. Most cases call the functions
 * directly with small literal files. The one about the toast loads its modules afresh, because it
 * depends on the number format at load time.
 */
import { expect, test, vi } from 'vitest'
import { errorCsvFile, explainImportError } from './import-errors.ts'
import { acceptedFixes, buildRowContext, firstDecision, fixKey } from './use-row-fixes.ts'

// The order of the checks matters: the first message also has "duplicate key" in it, but the name
// of the SKU constraint is looked for earlier. The barcode message is kept as it is in spite of
// its code. In the "refused" cases, the code alone decides.
test.each([
  [
    { message: 'duplicate key value violates "product_variants_sku_key"' },
    "Duplicate SKU 'A' already exists",
  ],
  [
    { message: 'Barcode 12 already exists in inventory', code: '23505' },
    'Barcode 12 already exists in inventory',
  ],
  [{ message: 'refused', code: '23505' }, "Duplicate value conflicts with an existing record (SKU 'A')"],
  [{ message: 'refused', code: '23503' }, 'References a category/subcategory that does not exist'],
  [{ message: 'null in name', code: '23502' }, 'A required field is missing'],
  [new Error('Too heavy'), 'Too heavy'],
  ['', 'Unknown error'],
])('explains %o', (error, reason) => {
  expect(explainImportError(error, 'A')).toBe(reason)
})

test('failed rows come back as they were read, each with its reason under the last header', async () => {
  const file = { headers: ['SKU', 'Name'], rows: [['A'], ['B', 'Cups, "small"'], ['C', '=1']], filename: '' }
  const failure = (row: number, reason: string) => ({ row, shownRow: row + 1, sku: '', name: '', reason })
  const failures = [failure(1, 'No name'), failure(2, 'No price'), failure(3, '')]
  const csv = errorCsvFile({ file, failures, mappings: [], groups: new Map() })
  expect(csv.name).toMatch(/^import-errors-\d+\.csv$/)
  // Row A has no second cell and gets an empty one, so that its reason stays under error_reason.
  // Quotes are doubled, and =1 gets an apostrophe, so that a spreadsheet shows it as text instead
  // of computing it.
  expect(await csv.text()).toBe(`SKU,Name,error_reason\nA,,No name\nB,"Cups, ""small""",No price\nC,'=1,`)
})

test('abroad, the hint on how to open CSV files is only for those that are written in our way', async () => {
  vi.resetModules()
  vi.stubGlobal('document', { createElement: () => ({ click: () => undefined }) })
  const locale = vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1,5')
  // Imported only now, while the decimal comma is mocked, and all after the same reset, so that
  // takeToasts reads the list that saveFile adds to.
  const { saveFile } = await import('@/foundation/files/save-file')
  const { takeToasts } = await import('@/ui/toast')
  const { downloadRows } = await import('./import-errors.ts')
  locale.mockRestore()
  downloadRows({ headers: ['SKU', 'Preis'], rows: [['A', '8,99']], filename: '', delimiter: ';' }, [1])
  expect(takeToasts()).toEqual([])
  saveFile(new File([], 'sales.csv', { type: 'text/csv' }))
  expect(takeToasts()).toHaveLength(1)
  vi.unstubAllGlobals()
})

test('only accepted corrections count, with what the merchant made of them', () => {
  const fix = (row: number, field: string, action: 'fixed' | 'flagged', corrected: string | null) => ({
    ...{ row, field, action, corrected, original: null, reason: '', confidence: 1 },
  })
  const fixes = [
    fix(4, 'price', 'fixed', '12'),
    fix(4, 'brand', 'flagged', null),
    fix(9, 'brand', 'flagged', 'A'),
  ]
  const decisions = new Map(fixes.map((one) => [fixKey(one), firstDecision(one)]))
  // The flagged brand of row 9 is left out although it has a proposal, "A": a flagged correction
  // isn't accepted until the merchant decides so.
  expect(acceptedFixes(fixes, decisions)).toEqual(new Map([[4, new Map([['price', '12']])]]))
  decisions.set('9:brand', { accepted: true, value: 'Acme' })
  expect(acceptedFixes(fixes, decisions).get(9)).toEqual(new Map([['brand', 'Acme']]))
})

test('a row is told by its other cells, long ones cut', () => {
  const row = { price: '25', brand: '', name: 'Desk Lamp', sku: 'DL-1' }
  // The cells come in a fixed order, not that of the record, and without the field in question.
  // The next case shows that empty cells are left out too, and that 41 characters are cut to 40
  // and an ellipsis.
  expect(buildRowContext(row, 'brand')).toBe('Product Name=Desk Lamp, SKU=DL-1, Price=25')
  expect(buildRowContext({ ...row, name: 'x'.repeat(41) }, 'price')).toBe(
    `Product Name=${'x'.repeat(40)}…, SKU=DL-1`,
  )
})
