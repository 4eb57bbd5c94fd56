/*
 * Loads what a store sold in a period, summed by the database, and prepares it for the page and
 * the exports. loadSoldItems turns the sums into summaries without gaps, shownSoldItems narrows
 * and orders them, and the column lists lay them out for files.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { matchesSearch } from '@/ui/matches-search'
import { type CellFormat, type ExportColumn, TEXTS, VALUES } from './export-files'
import { type PeriodChoice, periodBounds } from './period'

/** One variant's sales in a period. */
export interface SoldItemSummary {
  /** The variant's; empty for what an invoice billed without a product. */
  product_id: string
  product_name: string
  product_sku: string
  category_name: string
  total_quantity_sold: number
  total_revenue: number
  average_price: number
  times_sold: number
}

export async function loadSoldItems(storeId: string, period: PeriodChoice): Promise<SoldItemSummary[]> {
  await setStoreContext(storeId)
  // A bound that the period leaves open is sent as null.
  const { from = null, until = null } = periodBounds(period)
  const soldItems = unwrap(
    await backendClient.rpc('sum_sold_items', { p_store_id: storeId, p_from: from, p_until: until }),
    'Error fetching sold items:',
  )
  // The fallback texts can be searched and exported like real ones. 27 in revenue over 3 pieces
  // averages 9; a quantity of 0 averages 0, as dividing would give NaN or Infinity.
  return soldItems.map((item) => ({
    product_id: item.variant_id ?? '',
    product_name: item.name ?? 'Unknown Product',
    product_sku: item.sku ?? 'N/A',
    category_name: item.category_name ?? 'Uncategorized',
    total_quantity_sold: item.quantity,
    total_revenue: item.revenue,
    average_price: item.quantity === 0 ? 0 : item.revenue / item.quantity,
    times_sold: item.lines,
  }))
}

export type SoldItemsSort = 'quantity' | 'revenue'

export function shownSoldItems(
  items: readonly SoldItemSummary[],
  search: string,
  sort: SoldItemsSort,
): SoldItemSummary[] {
  const figure = sort === 'quantity' ? 'total_quantity_sold' : 'total_revenue'
  // The filter makes a new array, so sorting in place leaves the caller's list, which may be
  // cached, as it was.
  return items
    .filter(({ product_name, product_sku, category_name }) =>
      matchesSearch([product_name, product_sku, category_name], search),
    )
    .sort((one, other) => other[figure] - one[figure])
}

/**
 * One layout for both kinds of file. Only the format of the two money columns differs.
 */
function soldItemColumns({ amount }: CellFormat): ExportColumn<SoldItemSummary>[] {
  return [
    ['Product Name', (item) => item.product_name],
    ['SKU', (item) => item.product_sku],
    ['Category', (item) => item.category_name],
    ['Quantity Sold', (item) => item.total_quantity_sold],
    ['Revenue', (item) => amount(item.total_revenue)],
    ['Average Price', (item) => amount(item.average_price)],
    ['Times Sold', (item) => item.times_sold],
  ]
}

export const CSV_COLUMNS = soldItemColumns(TEXTS)
export const WORKBOOK_COLUMNS = soldItemColumns(VALUES)
