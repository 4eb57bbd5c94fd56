import { parseLooseNumber } from '@/services/products/files/loose-number'
import { imeiIn, isImei } from '@/services/products/imei'
import type { InventoryItem } from '@/services/products/product-records'
import type { ColumnMapping } from '../columns/column-mapping'
import { type ImportFile, type ImportTarget, shownRowNumber } from '../columns/target-fields'
import { plain } from './row-changes'
import { asUnits, type ImportRow } from './row-record'

const isCountedTogether = ({ record: { stock = 0 }, given }: ImportRow) => given.has('stock') && stock > 1

/** What was counted of a product, if that was no phone or a single one, whose IMEI became its barcode. */
function phonesCounted({ tracking_mode, stock, barcode }: InventoryItem): string[] | null {
  if (tracking_mode === 'barcode' || stock > 1) return null
  if (stock === 1) return barcode && isImei(barcode) ? [barcode] : null
  return []
}

/** The phone of a product that is sold out, in a list that counts nothing: it may have come in, or be the one that was sold. */
export const isPhoneUncounted = ({ record, given }: ImportRow, existing: InventoryItem | null): boolean =>
  existing !== null &&
  existing.tracking_mode !== 'barcode' &&
  existing.stock === 0 &&
  !given.has('stock') &&
  isImei(record.barcode ?? '') &&
  record.barcode !== existing.barcode

/**
 * Makes a phone's IMEI the code of a single unit, as the next ones of its kind have others. Some lists count several by the
 * number of one, and others have article numbers of the same length, of which some pass for an IMEI: there it is a barcode.
 */
export function phoneReader(
  rows: readonly ImportRow[],
): <Row extends ImportRow>(row: Row, existing: InventoryItem | null) => Row {
  const areOfPhones = rows.every((row) => {
    const barcode = row.record.barcode ?? ''
    return !/^\d{15}$/.test(barcode) || (isImei(barcode) && !isCountedTogether(row))
  })
  return (row, existing) => {
    const { barcode, stock, scannedBarcodes } = row.record
    const isSingle = barcode !== null && isImei(barcode) && (!row.given.has('stock') || stock === 1)
    const codes = scannedBarcodes ?? (areOfPhones && isSingle ? [barcode] : [])
    const counted = existing ? phonesCounted(existing) : []
    if (codes.length === 0 || !counted) return row
    if (barcode && barcode === existing?.barcode) return row
    if (isPhoneUncounted(row, existing)) return row
    const units = [...new Set([...counted, ...codes])]
    const listed = scannedBarcodes ? row.record.listed_stock : stock
    // The file knows nothing of the phone that it is added to.
    const listed_stock = listed === undefined ? listed : listed + units.length - new Set(codes).size
    return { ...row, record: { ...row.record, ...asUnits(units), listed_stock } }
  }
}

/** The rows that count several phones by one IMEI, for which those of the others beside them are no codes of single units. */
export function phonesCountedTogether<Row extends ImportRow & { existing: InventoryItem | null }>(
  rows: readonly Row[],
): Row[] {
  const coded = rows.filter(({ record }) => /^\d{15}$/.test(record.barcode ?? ''))
  const areImeis = coded.every(({ record }) => isImei(record.barcode ?? ''))
  const wouldBeUnit = ({ record, existing }: Row) =>
    !existing || (record.barcode !== existing.barcode && phonesCounted(existing) !== null)
  const hasSingle = coded.some((row) => !isCountedTogether(row) && wouldBeUnit(row))
  return areImeis && hasSingle ? coded.filter(isCountedTogether) : []
}

/** Many a list has a row for each phone. Those that are alike but for the IMEI become one row, with the codes of all. */
export function joinPhones(file: ImportFile, mappings: readonly ColumnMapping[]): ImportFile {
  const headerOf = (target: ImportTarget) =>
    mappings.find(({ targetField }) => targetField === target)?.sourceField
  const columnOf = (target: ImportTarget) => file.headers.indexOf(headerOf(target) || '\n')
  const [sku, barcode, stock] = [columnOf('sku'), columnOf('barcode'), columnOf('stock')]
  // With its IMEI for a SKU, each phone is a product of its own.
  if (barcode < 0 || barcode === sku) return file
  // Others may number the lines.
  const used = new Set(mappings.map(({ targetField }) => columnOf(targetField)))
  const alike = new Map<string, number[]>()
  for (const [at, cells] of file.rows.entries()) {
    const count = cells[stock]?.trim()
    const isSingle = !count || parseLooseNumber(count) === 1
    const isPhone = isSingle && plain(cells[sku]) !== '' && imeiIn(cells[barcode] ?? '') !== undefined
    const texts = [...used].map((column) => column !== barcode && plain(cells[column]))
    const key = isPhone ? JSON.stringify(texts) : `${at}`
    if (!alike.get(key)?.push(at)) alike.set(key, [at])
  }
  const groups = [...alike.values()]
  if (groups.length === file.rows.length) return file
  return {
    ...file,
    rows: groups.map(([first = 0, ...others]) => {
      const cells = file.rows[first] ?? []
      if (others.length === 0) return cells
      const codes = new Set([first, ...others].map((at) => imeiIn(file.rows[at]?.[barcode] ?? '')))
      const count = cells[stock]?.trim() && String(codes.size)
      return cells.map((cell, column) =>
        column === barcode ? [...codes].join(', ') : (column === stock && count) || cell,
      )
    }),
    rowNumbers: groups.map(([first = 0]) => shownRowNumber(file, first + 1)),
    joinedRows: new Set(groups.flatMap((group, at) => (group.length > 1 ? at + 1 : []))),
  }
}
