/*
 * Builds the files that the import and export dialogs save: a blank template, a pre-filled product
 * list, an export as CSV or JSON, and two reports on rejected rows. The CSV builders put their
 * lines through one helper, and the lead column names are constants that read-files relies on when
 * such a file comes back.
 */
import { toCsv } from '@/foundation/files/csv'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import type { SpecImportReport, TemplateSeedRow } from '@/services/specifications/values-transfer'
import { ownValue, valueText } from '../value-text'
import { sampleSpecValue } from './sample-values'

type Template = Pick<SpecificationTemplate, 'name' | 'fields'>
export type ExportFormat = 'csv' | 'json'

/**
 * The importer proposes its match column by a pattern that accepts "sku" and "product_sku", so
 * another name here would leave exported files without that proposal.
 */
export const SKU_COLUMN = 'product_sku'
export const NAME_COLUMN = 'product_name'
export const REASON_COLUMN = 'error_reason'

const csvFile = (name: string, lines: unknown[][]) =>
  new File([toCsv(lines)], `${name}.csv`, { type: 'text/csv' })
const fieldNames = ({ fields }: Template) => fields.map((field) => field.field_name)
/**
 * Keeps a stored value that bears a lead column's name from adding a second such column to a CSV,
 * or from overwriting the product's name or SKU in a JSON record.
 */
const isValueColumn = (key: string) => key !== SKU_COLUMN && key !== NAME_COLUMN

/** The template's fields, then the other keys that the rows have values under. */
function valueColumns(template: Template, rows: TemplateSeedRow[]): string[] {
  // Sorting makes the order of the extra columns independent of the rows' order. The set below
  // keeps first places: fields b, a with stored names c, a give b, a, c.
  const storedNames = [...new Set(rows.flatMap((row) => Object.keys(row.values)))].sort()
  return [...new Set([...fieldNames(template), ...storedNames])].filter(isValueColumn)
}

/** Only a multiselect is split at commas when it is read back, so any other list is written as JSON. */
function exportedText({ fields }: Template, { values }: TemplateSeedRow, key: string): string {
  const value = ownValue(values, key)
  const isChoices = () =>
    fields.some((field) => field.field_name === key && field.field_type === 'multiselect')
  // A list ["Red","Blue"] in a text field becomes that JSON text, while in a multiselect it goes
  // through valueText.
  return Array.isArray(value) && !isChoices() ? JSON.stringify(value) : valueText(value)
}

export const buildSpecTemplateCsv = (template: Template) =>
  csvFile(`${template.name}_template`, [
    [SKU_COLUMN, ...fieldNames(template)],
    ['SKU-001', ...template.fields.map((field) => sampleSpecValue(field, 0))],
    ['SKU-002', ...template.fields.map((field) => sampleSpecValue(field, 1))],
  ])

/**
 * Unlike exportFile, this puts the SKU first and passes lists to valueText whatever the field's
 * type.
 */
export function buildSpecValuesCsv(template: Template, rows: TemplateSeedRow[]): File {
  const columns = valueColumns(template, rows)
  return csvFile(`${template.name}_products`, [
    [SKU_COLUMN, NAME_COLUMN, ...columns],
    ...rows.map((row) => [
      row.sku,
      row.productName,
      ...columns.map((key) => valueText(ownValue(row.values, key))),
    ]),
  ])
}

export function exportFile(template: Template, rows: TemplateSeedRow[], format: ExportFormat): File {
  const name = `${template.name}_specifications`
  if (format === 'csv') {
    const columns = valueColumns(template, rows)
    return csvFile(name, [
      [NAME_COLUMN, SKU_COLUMN, ...columns],
      ...rows.map((row) => [
        row.productName,
        row.sku,
        ...columns.map((key) => exportedText(template, row, key)),
      ]),
    ])
  }
  const records = rows.map((row) => {
    // Template fields are added so that each record has them even without a value; a key that
    // occurs twice collapses in fromEntries. Names stored only on other rows are not added, which
    // differs from the CSV.
    const keys = [...Object.keys(row.values), ...fieldNames(template)].filter(isValueColumn)
    return {
      [NAME_COLUMN]: row.productName,
      [SKU_COLUMN]: row.sku,
      ...Object.fromEntries(keys.map((key) => [key, exportedText(template, row, key)])),
    }
  })
  return new File([JSON.stringify(records, null, 2)], `${name}.json`, { type: 'application/json' })
}

/** The rejected rows with their reasons: once corrected, the file can be imported as it is. */
export const rejectedRowsFile = (columns: string[], { errors }: SpecImportReport) =>
  csvFile(`spec-import-errors-${Date.now()}`, [
    [...columns, REASON_COLUMN],
    ...errors.map(({ original, reason }) => [...original, reason]),
  ])

export function reasonsFile({ errors }: SpecImportReport): File {
  // An empty SKU drops the whole bracket: "Row 7: reason" instead of "Row 7 (SKU AX-1): reason".
  const lines = errors.map(({ row, sku, reason }) => `Row ${row}${sku && ` (SKU ${sku})`}: ${reason}`)
  return new File([lines.join('\n')], `spec-import-errors-${Date.now()}.txt`, { type: 'text/plain' })
}
