/*
 * Works out what sold variants earned by joining sale lines with the catalogue in memory. Lines of
 * online orders and in-store sales are brought into one shape, matched to catalogue rows, summed
 * by variant and turned into rounded report rows. The low-margin report filters and reorders the
 * result of that same analysis. The store context is set once, before the first query, and the
 * helpers rely on their caller for it.
 */
import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { roundToCents } from '@/foundation/money/money'

/** In-store sales, online orders or both. */
export type ReportChannel = 'both' | 'pos' | 'online'

export interface ProductProfitRow {
  product_id: string
  variant_id: string
  product_name: string
  variant_name: string
  sku: string
  total_revenue: number
  total_cogs: number
  total_profit: number
  /** In percent of the revenue. */
  profit_margin: number
  units_sold: number
  average_selling_price: number
  average_cost_price: number
}

/**
 * Online lines fill productId and in-store lines variantId, which decides the catalogue lookup
 * that can match them.
 */
interface ProfitLine {
  productId?: string | null
  variantId?: string | null
  quantity: number
  revenue: number
}

const IDS_PER_REQUEST = 100

async function onlineLines(storeId: string, from?: string, to?: string): Promise<ProfitLine[]> {
  // The inner join makes the conditions on the order drop the item itself, so only items of the
  // store's paid orders that were not cancelled remain.
  let lines = backendClient
    .from('online_order_items')
    .select('product_id, quantity, total_price, order:online_orders!inner(store_id)')
    .eq('environment', 'production')
    .eq('order.store_id', storeId)
    .eq('order.payment_status', 'paid')
    .neq('order.order_status', 'cancelled')
  // Both bounds are optional and inclusive, and they apply to the time of the order, not of its
  // item.
  if (from) lines = lines.gte('order.created_at', from)
  if (to) lines = lines.lte('order.created_at', to)
  const { data, error } = await lines
  if (error) throw new PostgrestError(error)
  return data.map((line) => ({
    productId: line.product_id,
    quantity: line.quantity,
    revenue: line.total_price ?? 0,
  }))
}

async function inStoreLines(storeId: string, from?: string, to?: string): Promise<ProfitLine[]> {
  let lines = backendClient
    .from('sale_items')
    .select('inventory_id, quantity, price, subtotal, sale:sales!inner(store_id)')
    .eq('sale.store_id', storeId)
  if (from) lines = lines.gte('sale.created_at', from)
  if (to) lines = lines.lte('sale.created_at', to)
  const { data, error } = await lines
  if (error) throw new PostgrestError(error)
  // Only a missing subtotal is worked out, so 3 pieces at 40 count as 120; a stored subtotal of 0
  // stays 0.
  return data.map((line) => ({
    variantId: line.inventory_id,
    quantity: line.quantity,
    revenue: line.subtotal ?? line.price * line.quantity,
  }))
}

type CatalogueRow = Pick<
  Row<'inventory_view'>,
  'product_id' | 'variant_id' | 'name' | 'variant_name' | 'sku' | 'cost_price'
>

/**
 * Revenue and units must be above zero, as both are divisors here; getProductProfitAnalysis skips
 * the lines that would break this. Amounts are rounded only at the end, from the unrounded revenue
 * and cost.
 */
function profitRow({
  row,
  revenue,
  units,
}: {
  row: CatalogueRow
  revenue: number
  units: number
}): ProductProfitRow {
  // A variant without a cost price counts as costing nothing, so its whole revenue is profit and
  // its margin 100 percent.
  const cost = (row.cost_price ?? 0) * units
  return {
    product_id: row.product_id,
    variant_id: row.variant_id,
    product_name: row.name,
    variant_name: row.variant_name || 'Default',
    sku: row.sku,
    total_revenue: roundToCents(revenue),
    total_cogs: roundToCents(cost),
    total_profit: roundToCents(revenue - cost),
    profit_margin: roundToCents(((revenue - cost) / revenue) * 100),
    units_sold: units,
    average_selling_price: roundToCents(revenue / units),
    average_cost_price: roundToCents(row.cost_price ?? 0),
  }
}

/** The catalogue rows of sold products or variants, asked for in portions that fit into an address. */
async function catalogueRows(
  storeId: string,
  column: 'product_id' | 'variant_id',
  ids: (string | null | undefined)[],
) {
  // An id sold many times is asked for once, and lines without an id of this kind ask for nothing.
  const wanted = [...new Set(ids)].filter((id) => typeof id === 'string')
  // 250 ids make three portions, of 100, 100 and 50; no ids make none, and then no request is
  // sent.
  const portions = Array.from({ length: Math.ceil(wanted.length / IDS_PER_REQUEST) }, (_, index) =>
    wanted.slice(index * IDS_PER_REQUEST, (index + 1) * IDS_PER_REQUEST),
  )
  const answers = await Promise.all(
    portions.map((portion) =>
      backendClient
        .from('inventory_view')
        .select('product_id, variant_id, name, variant_name, sku, cost_price')
        .eq('store_id', storeId)
        .in(column, portion),
    ),
  )
  // Keyed by the column that was asked for, so a line finds its row by the id it carries.
  return new Map(
    answers.flatMap(({ data, error }) => {
      // One failed portion fails the whole lookup; otherwise its products would silently be absent
      // from the report.
      if (error) throw new PostgrestError(error)
      return data.map((row) => [row[column], row] as const)
    }),
  )
}

/** What each variant earned in the period at today's cost prices, the highest profit first. */
export async function getProductProfitAnalysis(
  storeId: string,
  fromIso?: string,
  toIso?: string,
  limit = 50,
  channel: ReportChannel = 'both',
): Promise<ProductProfitRow[]> {
  try {
    await setStoreContext(storeId)
    // A channel that is left out sends no query at all.
    const lines = [
      ...(channel === 'pos' ? [] : await onlineLines(storeId, fromIso, toIso)),
      ...(channel === 'online' ? [] : await inStoreLines(storeId, fromIso, toIso)),
    ]
    const [byProduct, byVariant] = await Promise.all([
      catalogueRows(
        storeId,
        'product_id',
        lines.map((line) => line.productId),
      ),
      catalogueRows(
        storeId,
        'variant_id',
        lines.map((line) => line.variantId),
      ),
    ])

    const sold = new Map<string, { row: CatalogueRow; revenue: number; units: number }>()
    for (const { productId, variantId, quantity, revenue } of lines) {
      const row = byProduct.get(productId ?? '') ?? byVariant.get(variantId ?? '')
      // Lines without a catalogue row are left out, as are those whose quantity or revenue is zero
      // or negative. This keeps the sums of each group above zero for the divisions in profitRow.
      if (!row || quantity <= 0 || revenue <= 0) continue
      const group = sold.get(row.variant_id) ?? { row, revenue: 0, units: 0 }
      // Online and in-store lines of the same variant meet in one group: 2 units for 200 and 1 for
      // 90 become 3 units for 290.
      sold.set(row.variant_id, {
        row: group.row,
        revenue: group.revenue + revenue,
        units: group.units + quantity,
      })
    }
    // The cut comes after the sorting, so the limit keeps the variants with the highest profit.
    return [...sold.values()]
      .map(profitRow)
      .sort((a, b) => b.total_profit - a.total_profit)
      .slice(0, limit)
  } catch (error) {
    console.error('Error getting profit analysis:', error)
    throw error
  }
}

/** Products sold at a margin below the threshold (in percent), the lowest first. */
export async function getLowMarginProducts(
  storeId: string,
  threshold = 20,
  startDate?: string,
  endDate?: string,
  channel: ReportChannel = 'both',
): Promise<ProductProfitRow[]> {
  try {
    // The default limit of 50 would cut off the end of a list ranked by profit, which is where
    // losses stand.
    const rows = await getProductProfitAnalysis(storeId, startDate, endDate, 1000, channel)
    // The threshold itself is not low: with 20, a margin of 20 drops out and 19.99 stays. The
    // margin compared is the rounded one.
    return rows
      .filter((row) => row.profit_margin < threshold && row.units_sold > 0)
      .sort((a, b) => a.profit_margin - b.profit_margin)
  } catch (error) {
    console.error('Error getting low margin products:', error)
    throw error
  }
}
