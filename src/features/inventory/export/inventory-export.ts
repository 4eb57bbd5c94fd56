/*
 * Filters products for an export, loads the additional data that the selected columns need and
 * builds the file. The custom values, unit barcodes and descriptions are read one after the other,
 * merged into the rows and handed to the builder that EXPORT_FORMATS names for the format. A
 * failed read is reported through onGap and leaves a gap in the file, while an error of the
 * builder rejects the whole export.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getCustomFieldValues } from '@/services/custom-fields'
import type { InventoryItem } from '@/services/products/product-records'
import { getDescriptions } from '@/services/products/product-service'
import { openStoreDay } from '@/services/reports/open-store-day'
import type { ExportColumn, ExportRow } from './export-columns'
import { buildExportCsv, buildExportJson, buildExportPdf, buildExportXlsx } from './export-files'

/**
 * The common shape of the builders. A function with fewer parameters also fits, so only the PDF
 * builder takes the time zone.
 */
type Build = (
  rows: readonly ExportRow[],
  columns: readonly ExportColumn[],
  timeZone: string,
) => Promise<BlobPart> | BlobPart

/**
 * "satisfies" checks every entry but keeps the exact keys, so ExportFormat becomes the union of
 * these names and not just string. A new entry extends that type by itself.
 */
export const EXPORT_FORMATS = {
  csv: { label: 'CSV', ending: 'csv', type: 'text/csv', build: buildExportCsv },
  json: { label: 'JSON', ending: 'json', type: 'application/json', build: buildExportJson },
  excel: {
    label: 'Excel',
    ending: 'xlsx',
    type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    build: buildExportXlsx,
  },
  pdf: { label: 'PDF', ending: 'pdf', type: 'application/pdf', build: buildExportPdf },
} satisfies Record<string, { label: string; ending: string; type: string; build: Build }>

export type ExportFormat = keyof typeof EXPORT_FORMATS

export interface ExportFilters {
  /** A category's id, or "all". */
  categoryId: string
  stockFilter: 'all' | 'in' | 'low' | 'out'
}

export function filterExportRows(
  items: readonly InventoryItem[],
  { categoryId, stockFilter }: ExportFilters,
): InventoryItem[] {
  // With a threshold of 5, a stock of 6 is "in", 5 down to 1 are "low" and 0 is "out". A stock
  // equal to its threshold is already low.
  return items.filter(({ category_id, stock, threshold }) => {
    if (categoryId !== 'all' && category_id !== categoryId) return false
    if (stockFilter === 'in') return stock > threshold
    if (stockFilter === 'low') return stock <= threshold && stock > 0
    return stockFilter === 'all' || stock === 0
  })
}

/** The codes of the units in stock, by their variants and the oldest first. */
async function readUnitBarcodes(storeId: string): Promise<Map<string, string[]>> {
  await setStoreContext(storeId)
  const barcodes = new Map<string, string[]>()
  // Reads page by page, because one query returns a limited number of rows. Both ends of a range
  // are inclusive, hence the -1: a cap of 1000 would give 0 to 999, then 1000 to 1999. Sorting by
  // barcode as well settles the order of units created at the same time, which could otherwise
  // shift between pages.
  for (let start = 0; ; start += DEFAULT_QUERY_CAP) {
    const units = unwrap(
      await backendClient
        .from('barcode_inventory')
        .select('variant_id, barcode')
        .eq('store_id', storeId)
        .eq('status', 'available')
        .order('created_at')
        .order('barcode')
        .range(start, start + DEFAULT_QUERY_CAP - 1),
      'Error fetching unit barcodes:',
    )
    // The units arrive oldest first, so appending keeps that order within each variant.
    for (const { variant_id, barcode } of units) {
      const codes = barcodes.get(variant_id)
      if (codes) codes.push(barcode)
      else barcodes.set(variant_id, [barcode])
    }
    // A page that is not full is the last one. If the total is an exact multiple of the cap, one
    // more, empty page ends the loop.
    if (units.length < DEFAULT_QUERY_CAP) return barcodes
  }
}

/** In a file that can be imported, a comma after a single code says that it is one unit's, and not the product's. */
const unitCodes = (codes: readonly string[] | undefined, format: ExportFormat) =>
  codes?.length === 1 && (format === 'csv' || format === 'excel') ? `${codes[0]},` : codes?.join(', ')

export interface InventoryExport {
  storeId: string
  items: readonly InventoryItem[]
  columns: readonly ExportColumn[]
  format: ExportFormat
  timeZone: string
  /** Called when a column's data failed to load and stays empty. */
  onGap: (message: string) => void
}

/** Loads the additional data of the selected columns and creates the file. */
export async function runInventoryExport({
  storeId,
  items,
  columns,
  format,
  timeZone,
  onGap,
}: InventoryExport): Promise<File> {
  const keys = columns.map(({ key }) => key)
  // A read that is not needed and one that failed both give an empty map, so the merge below
  // treats them alike. Only the failure is reported.
  const readIfNeeded = async <Value>(
    isNeeded: boolean,
    work: () => Promise<Map<string, Value>>,
    gap: string,
  ) => {
    if (!isNeeded) return new Map<string, Value>()
    try {
      return await work()
    } catch {
      onGap(gap)
      return new Map<string, Value>()
    }
  }
  const custom = await readIfNeeded(
    columns.some(({ isCustom }) => isCustom),
    () => getCustomFieldValues(storeId, 'products'),
    'Your own fields could not be loaded; those columns will be empty.',
  )
  const barcodes = await readIfNeeded(
    keys.includes('barcode') && items.some(({ tracking_mode }) => tracking_mode === 'barcode'),
    () => readUnitBarcodes(storeId),
    'The barcodes of single units could not be loaded; they will be missing.',
  )
  // Items are variants and can share a product id, so each id is requested once.
  const descriptions = await readIfNeeded(
    keys.includes('description'),
    () => getDescriptions([...new Set(items.map(({ id }) => id))], storeId),
    'The descriptions could not be loaded; that column will be empty.',
  )
  // Without unit codes the item keeps its own barcode. A single code "A1" becomes "A1," in CSV and
  // Excel but stays "A1" in JSON and PDF; two codes become "A1, B2" everywhere.
  const rows = items.map(
    (item): ExportRow => ({
      ...item,
      barcode: unitCodes(barcodes.get(item.variant_id), format) ?? item.barcode,
      description: descriptions.get(item.id),
      custom: custom.get(item.id),
    }),
  )
  const { build, ending: extension, type } = EXPORT_FORMATS[format]
  // Awaiting also accepts the plain strings of the CSV and JSON builders.
  const content = await build(rows, columns, timeZone)
  return new File([content], `inventory_export_${openStoreDay()}.${extension}`, { type })
}
