import type { CustomFieldDefinition } from '@/services/custom-fields'
import { parseLooseNumber } from '../rows/loose-number'
import { HEADER_SYNONYMS } from './header-synonyms'
import {
  IMPORT_TARGET_FIELDS,
  type ImportDataType,
  type ImportField,
  type ImportFile,
  type ImportTarget,
} from './target-fields'

export interface ColumnMapping {
  /** The header of the column; empty while none is chosen. */
  sourceField: string
  targetField: ImportTarget
  label: string
  required: boolean
  dataType: ImportDataType
  /** The column's first text. */
  sampleValue?: string
}

export interface ImportIssue {
  /** 0 for issues of the mapping as a whole. */
  row: number
  field: ImportTarget
  message: string
  severity: 'error' | 'warning'
}

export const isBlocking = ({ row, severity }: ImportIssue) => row === 0 && severity === 'error'

const ONLINE_MATCH_FIELDS = new Set<ImportField>([
  'seo_title',
  'seo_description',
  'seo_keywords',
  'is_online_enabled',
  'online_price',
  'online_sale_price',
  'google_product_category',
  'meta_product_category',
])
const ONLINE_HEADER_PATTERN =
  /seo|meta|online|web\b|store|ecommerce|search|keyword|tag|published|visible|google|facebook|fb |taxonomy/

/** A column in kilograms would be read as grams. */
const OTHER_WEIGHT_UNIT = /kg|kilo|\blb|pound|\boz|ounce/

const plain = (text: string) => text.trim().toLowerCase()

/** Normalizes a header to singular words, surrounded by spaces. */
const words = (text: string) =>
  ` ${plain(text)
    .replaceAll('#', ' no ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .replace(/ies\b/g, 'y')
    .replace(/(?<=[^s])s\b/g, '')} `

/** Headers that match one field exactly; fuzzy matching never assigns them to another. */
const EXACT_NAMES = new Map<string, Set<ImportField>>()
for (const { key, label } of IMPORT_TARGET_FIELDS) {
  for (const name of [label, ...HEADER_SYNONYMS[key]].map(words)) {
    EXACT_NAMES.set(name, new Set(EXACT_NAMES.get(name)).add(key))
  }
}

/** Whether either contains all words of the other. */
function isAlike(header: string, synonym: string): boolean {
  const [held, sought] = [words(header), words(synonym)]
  return held.trim() !== '' && (held.includes(sought) || sought.includes(held))
}

function mayTake(field: ImportField, header: string): boolean {
  const owners = EXACT_NAMES.get(words(header))
  if (owners && !owners.has(field)) return false
  if (field === 'barcode') return !header.includes('type')
  if (field === 'barcode_type') return /type|format/.test(header)
  if (field === 'weight_grams') return !OTHER_WEIGHT_UNIT.test(header)
  return !ONLINE_MATCH_FIELDS.has(field) || ONLINE_HEADER_PATTERN.test(header)
}

/** The best matching column for a field. */
export function findMatchingHeader(field: ImportField, headers: readonly string[]): string | undefined {
  const label = IMPORT_TARGET_FIELDS.find(({ key }) => key === field)?.label ?? ''
  const synonyms = HEADER_SYNONYMS[field]
  for (const synonym of [...synonyms, plain(label)]) {
    const exact = headers.find((header) => plain(header) === synonym)
    if (exact !== undefined) return exact
  }
  for (const synonym of synonyms) {
    const alike = headers.find((header) => mayTake(field, plain(header)) && isAlike(header, synonym))
    if (alike !== undefined) return alike
  }
  return undefined
}

/** The first text in a column. */
function sampleValueFor(header: string, { headers, rows }: ImportFile): string {
  const column = headers.indexOf(header)
  return rows.find((cells) => cells[column]?.trim())?.[column]?.trim() ?? ''
}

export function buildInitialMappings(
  file: ImportFile,
  customFields: readonly CustomFieldDefinition[],
): ColumnMapping[] {
  const { headers } = file
  const category = findMatchingHeader('category_id', headers)
  const mapped = (sourceField = '') => ({
    sourceField,
    sampleValue: sourceField ? sampleValueFor(sourceField, file) : undefined,
  })
  return [
    ...IMPORT_TARGET_FIELDS.map((field): ColumnMapping => {
      const header = findMatchingHeader(field.key, headers)
      // "Group" matches both fields; mapped to both, it would merge each category into one product.
      const isCategory = field.key === 'product_group' && header === category
      return {
        ...mapped(isCategory ? undefined : header),
        targetField: field.key,
        label: field.label,
        required: 'required' in field,
        dataType: field.dataType,
      }
    }),
    ...customFields.map(
      ({ field_name, field_label, field_type }): ColumnMapping => ({
        ...mapped(headers.find((header) => plain(header) === plain(field_label))),
        targetField: `custom:${field_name}`,
        label: field_label,
        required: false,
        dataType: field_type === 'number' ? 'number' : 'string',
      }),
    ),
  ]
}

export function changeMapping(
  mappings: readonly ColumnMapping[],
  target: ImportTarget,
  header: string,
  file: ImportFile,
): ColumnMapping[] {
  return mappings.map((mapping) =>
    mapping.targetField === target
      ? {
          ...mapping,
          sourceField: header,
          sampleValue: header ? sampleValueFor(header, file) : undefined,
        }
      : mapping,
  )
}

/** Matches a whole code only, not part of a serial number. */
const SCIENTIFIC = /(?:^|,)\s*\d+(?:\.\d*)?e[+-]\d+/i
const ROWS_LOOKED_AT = 10

function barcodeIssue(text: string): Pick<ImportIssue, 'message' | 'severity'> | null {
  if (SCIENTIFIC.test(text)) {
    return {
      severity: 'error',
      message: `BARCODE FORMAT ERROR: "${text}" is in scientific notation (Excel General format). Please format the Barcode column as NUMBER with 0 decimal places in Excel before importing.`,
    }
  }
  if (!text.includes('.') || /e/i.test(text)) return null
  return {
    severity: 'warning',
    message: `BARCODE FORMAT WARNING: "${text}" contains decimals. Barcodes should be whole numbers only. Decimals will be removed during import.`,
  }
}

/**
 * What is wrong with a mapping and with the first rows under it. Rows of products that the store has already, told by
 * `isKnownSku`, may leave their cost out, and a file of nothing else whole columns: they keep what they have.
 */
export function validateMapping(
  { headers, rows }: ImportFile,
  mappings: readonly ColumnMapping[],
  isKnownSku: (sku: string) => boolean = () => false,
): ImportIssue[] {
  const issues: ImportIssue[] = []
  const block = (field: ImportTarget, message: string) =>
    issues.push({ row: 0, field, message, severity: 'error' })
  const columnOf = (target: ImportTarget) =>
    headers.indexOf(mappings.find(({ targetField }) => targetField === target)?.sourceField || '\0')
  const [cost, sku, group] = [columnOf('cost_price'), columnOf('sku'), columnOf('product_group')]
  const isUpdate = rows.length > 0 && rows.every((cells) => isKnownSku(cells[sku] ?? ''))

  for (const { required, sourceField, targetField, label } of mappings) {
    if (!required || sourceField || isUpdate) continue
    block(
      targetField,
      `CRITICAL: Required field "${label}" is not mapped. This field is mandatory for all products.`,
    )
  }
  if (rows.length > 0 && !isUpdate) {
    for (const { required, sourceField, targetField, label } of mappings) {
      if (!required || !sourceField) continue
      const column = headers.indexOf(sourceField)
      if (rows.some((cells) => cells[column]?.trim())) continue
      block(
        targetField,
        `CRITICAL: "${label}" column is mapped but contains no values. Please check your CSV file.`,
      )
    }
    if (cost < 0) {
      block(
        'cost_price',
        'Cost Price is required. Map the column that holds it — every product needs a real cost price for cost of goods sold, margin and inventory valuation.',
      )
    } else {
      const without = rows.flatMap((cells, index) => {
        const text = cells[cost]?.trim()
        const isGoods = cells[sku]?.trim() && !isKnownSku(cells[sku])
        return (text && parseLooseNumber(text) !== 0) || !isGoods ? [] : index + 1
      })
      if (without.length > 0) {
        const more = without.length > 5 ? ` and ${without.length - 5} more` : ''
        issues.push({
          row: 0,
          field: 'cost_price',
          severity: 'warning',
          message: `${without.length} products have no cost price (rows ${without.slice(0, 5).join(', ')}${more}) and are left out. Add a cost price for every product — it is not estimated, because a guessed figure would flow into cost of goods sold and margin as though it were real.`,
        })
      }
    }
  }

  const groups = new Set<string>()
  for (const [index, cells] of rows.slice(0, ROWS_LOOKED_AT).entries()) {
    const product = cells[group]?.trim()
    const continues = product !== undefined && groups.has(product)
    if (product) groups.add(product)
    for (const { sourceField, targetField: field, required, dataType, label } of mappings) {
      if (!sourceField) continue
      const row = index + 1
      const cell = cells[headers.indexOf(sourceField)] ?? ''
      const text = cell.trim()
      if (!text) {
        if (required && !continues) {
          issues.push({ row, field, severity: 'warning', message: `Missing required value for "${label}"` })
        }
        continue
      }
      if (dataType === 'number' && Number.isNaN(parseLooseNumber(text))) {
        issues.push({
          row,
          field,
          severity: 'warning',
          message: `Invalid number format in "${label}": "${cell}"`,
        })
      }
      const issue = field === 'barcode' ? barcodeIssue(text) : null
      if (issue) issues.push({ row, field, ...issue })
    }
  }
  return issues
}
