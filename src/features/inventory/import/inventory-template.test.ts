/*
 * Checks the template first as text and then by a round trip through the parser, the column
 * mapping and the row reader, so that a change to its wording or columns which breaks the import
 * shows up here.
 */
import { expect, test } from 'vitest'
import { parseCsvText } from '@/foundation/files/parse-csv'
import { categoryFinder } from './columns/category-names.ts'
import { buildInitialMappings, validateMapping } from './columns/column-mapping.ts'
import { buildInventoryTemplateCsv, withoutExplanations } from './inventory-template.ts'
import { rowReader } from './rows/row-record.ts'

test('explains itself below its samples and names the categories', () => {
  // One header, 6 samples and 77 lines of explanation, one of which stands in for missing
  // categories. Two categories replace that line, which makes 78.
  expect(parseLines(buildInventoryTemplateCsv())).toHaveLength(1 + 6 + 77)
  const text = buildInventoryTemplateCsv([{ name: 'Tea, loose' }, { name: '15" bowls' }])
  expect(parseLines(text)).toHaveLength(1 + 6 + 78)
  expect(text).toContain('\n"• Tea, loose"\n"• 15"" bowls"\n""\n')
  expect(text).toContain('\n"Apple MacBook Pro 16""",')
  // A spreadsheet would take the headings for formulas.
  expect(text).toContain(`\n"'=== FIELD DESCRIPTIONS ==="\n`)
})
/**
 * Counts rows correctly only as long as no cell holds a line break.
 */
const parseLines = (text: string) => text.split('\n')

test('its samples can be imported, with goods below the explanations', () => {
  const goods = '"Fuse","F-1","Laptops","10","5","3"'
  const file = withoutExplanations({
    ...parseCsvText(`${buildInventoryTemplateCsv()}\n${goods}`),
    filename: '',
  })
  const { headers } = file
  expect(file.rows.map(([, sku]) => sku).slice(-2)).toEqual(['TEE-RED-M', 'F-1'])
  expect(file.rows).toHaveLength(7)
  // The goods are the seventh row left, yet they keep the number of their place in the full file.
  expect(file.rowNumbers?.at(-1)).toBeGreaterThan(70)
  const mappings = buildInitialMappings(file, [])
  expect(
    mappings
      .filter(({ sourceField }) => sourceField)
      .map(({ label }) => label)
      .sort(),
  ).toEqual(headers.toSorted())
  expect(validateMapping(file, mappings)).toEqual([])
  const read = rowReader(file, mappings, categoryFinder([]))
  const records = file.rows.map((_, index) => read(index + 1))
  expect(records.flatMap(({ unreadable }) => unreadable)).toEqual([])
  expect(records[3]?.record.scannedBarcodes).toHaveLength(3)
})
