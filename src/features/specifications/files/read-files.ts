import * as z from 'zod'
import type { Json } from '@/foundation/backend/database'
import { parseCsvText, readTextFile } from '@/foundation/files/parse-csv'
import { isYes } from '@/foundation/files/spreadsheet-text'
import { type DecimalMark, decimalMarkOf, parseLooseNumber } from '@/services/products/files/loose-number'
import type { SpecificationField } from '@/services/specifications/specification-records'
import type { SpecImportRow } from '@/services/specifications/values-transfer'
import { ownValue, valueText } from '../value-text'
import { NAME_COLUMN, REASON_COLUMN } from './write-files'

type Field = Pick<SpecificationField, 'field_name' | 'field_label' | 'field_type' | 'is_required'> &
  Partial<Pick<SpecificationField, 'field_options'>>

export interface ValuesFile {
  columns: string[]
  rows: Record<string, unknown>[]
  /** Where a spreadsheet shows each of the rows. A list of objects has no headings above its first. */
  rowNumbers: number[]
  /** What stands between the columns, where it isn't a comma. */
  delimiter?: string
}

/** File columns, '' where none is chosen: the one that names the variant, and one for each field, in the fields' order. */
export interface SpecColumnMapping {
  match: string
  fields: string[]
}

const ROWS_CHECKED = 5
const VARIANT_ID = /variant[_ ]?id/i
const PRODUCT_ID = /product[_ ]?id/i

export async function readValuesFile(file: File): Promise<ValuesFile> {
  const text = await readTextFile(file)
  if (file.type === 'application/json' || /\.json$/i.test(file.name)) {
    const parsedRows = z.array(z.record(z.string(), z.unknown())).safeParse(JSON.parse(text))
    if (!parsedRows.success)
      throw new Error('A JSON file has to hold a list of objects, one for each product.')
    return {
      columns: [...new Set(parsedRows.data.flatMap(Object.keys))].filter(Boolean),
      rows: parsedRows.data,
      rowNumbers: parsedRows.data.map((_, at) => at + 1),
    }
  }
  const { headers, rows, rowNumbers, delimiter } = parseCsvText(text)
  const names = headers.map((header) => header.trim())
  return {
    columns: [...new Set(names)].filter(Boolean),
    rows: rows.map((cells) => Object.fromEntries(names.map((name, at) => [name, cells[at] ?? '']))),
    rowNumbers,
    delimiter,
  }
}

export const cellText = (row: Record<string, unknown>, column = '') =>
  column ? valueText(ownValue(row, column)).trim() : ''

export function proposeMapping(columns: string[], fields: Field[]): SpecColumnMapping {
  const match =
    columns.find((column) => /^(product_)?sku$/i.test(column.trim())) ??
    columns.find((column) => VARIANT_ID.test(column)) ??
    columns.find((column) => PRODUCT_ID.test(column)) ??
    ''
  const plain = (name: string) => name.toLowerCase().replaceAll('_', ' ')
  const exact = fields.map((field) => columns.find((column) => plain(column) === plain(field.field_name)))
  // A column that is plainly something else is no guess: "net_weight" isn't also the "weight".
  const spare = columns.filter((column) => ![match, NAME_COLUMN, REASON_COLUMN, ...exact].includes(column))
  const similar = (name: string) =>
    spare.find((column) => plain(column).includes(name) || name.includes(plain(column)))
  return { match, fields: fields.map((field, at) => exact[at] ?? similar(plain(field.field_name)) ?? '') }
}

/** The errors that block the import. Required values are looked for in the first rows only. */
export function mappingIssues(
  { rows, rowNumbers }: ValuesFile,
  fields: Field[],
  mapping: SpecColumnMapping,
): string[] {
  const required = fields.flatMap((field, at) =>
    field.is_required ? [{ label: field.field_label, column: mapping.fields[at] }] : [],
  )
  return [
    ...(mapping.match
      ? []
      : ['Map the column that identifies the product (SKU, variant_id, or product_id).']),
    ...required.filter(({ column }) => !column).map(({ label }) => `Required field "${label}" is not mapped`),
    ...rows
      .slice(0, ROWS_CHECKED)
      .flatMap((row, at) =>
        required
          .filter(({ column }) => !cellText(row, column))
          .map(({ label }) => `Row ${rowNumbers[at]}: Missing required value for "${label}"`),
      ),
  ]
}

/** The number at the start of a text, as in "12 cm, roughly". */
const startOf = (text: string) => /^[+-]?[\d.,'\s]*\d(e[+-]?\d+)?/i.exec(text)?.[0] ?? ''

/** How the file writes its numbers. Spreadsheets part the columns by semicolons where the comma is the decimal mark. */
function markOf({ rows, delimiter }: ValuesFile, fields: Field[], mapping: SpecColumnMapping): DecimalMark {
  const columns = mapping.fields.filter((_, at) => fields[at]?.field_type === 'number')
  const found = decimalMarkOf(rows.flatMap((row) => columns.map((column) => startOf(cellText(row, column)))))
  if ('mark' in found) return found.mark
  return delimiter === ';' ? ',' : '.'
}

/** Splits at commas, except at those inside an option such as "5,000 mAh". */
function readChoices(text: string, options: string[] = []): string[] {
  const longestFirst = options.filter((option) => option.includes(',')).sort((a, b) => b.length - a.length)
  return longestFirst
    .reduce((kept, option) => kept.replaceAll(option, () => option.replaceAll(',', '\0')), text)
    .split(',')
    .map((item) => item.replaceAll('\0', ','))
}

/** A blank cell clears its value, which is null then. What the file has no column for stays as it is. */
function readValues(
  row: Record<string, unknown>,
  fields: Field[],
  mapping: SpecColumnMapping,
  decimalMark: DecimalMark,
) {
  const values = new Map<string, Json>()
  let unreadable: string | undefined
  for (const [at, { field_name, field_label, field_type, field_options }] of fields.entries()) {
    const column = mapping.fields[at] ?? ''
    const text = cellText(row, column)
    if (column) values.set(field_name, null)
    if (!text) continue
    if (field_type === 'number') {
      const digits = startOf(text)
      const number = parseLooseNumber(digits, decimalMark)
      if (Number.isFinite(number)) values.set(field_name, number)
      else if (digits) unreadable ??= `${field_label}: "${text}" is not a valid number`
    } else if (field_type === 'multiselect') {
      const cell = row[column]
      const items = Array.isArray(cell) ? cell.map(valueText) : readChoices(text, field_options)
      values.set(field_name, items.map((item) => item.trim()).filter(Boolean))
    } else values.set(field_name, field_type === 'boolean' ? isYes(text) : text)
  }

  const skippedColumns = [mapping.match, NAME_COLUMN, REASON_COLUMN, ...mapping.fields]
  for (const column of Object.keys(row)) {
    const text = cellText(row, column)
    if (column && !skippedColumns.includes(column) && !values.has(column)) values.set(column, text || null)
  }
  return { specification_data: Object.fromEntries(values), unreadable }
}

/** The name of the match column says whether it holds SKUs, variant ids or product ids. */
export function importRowsOf(file: ValuesFile, fields: Field[], mapping: SpecColumnMapping): SpecImportRow[] {
  const { columns, rows, rowNumbers } = file
  const decimalMark = markOf(file, fields, mapping)
  const kind = VARIANT_ID.test(mapping.match)
    ? 'variant_id'
    : PRODUCT_ID.test(mapping.match)
      ? 'product_id'
      : 'sku'
  return rows.map((row, at) => ({
    rowIndex: rowNumbers[at] ?? at + 1,
    [kind]: cellText(row, mapping.match),
    original: columns.map((column) => valueText(ownValue(row, column))),
    ...readValues(row, fields, mapping, decimalMark),
  }))
}
