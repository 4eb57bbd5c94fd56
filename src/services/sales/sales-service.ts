import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getReportPeriodRange } from '@/services/reports/report-periods'

export type Sale = Row<'sales'>
export type SaleItem = Row<'sale_items'>

export async function getStoreSales(storeId: string): Promise<Sale[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('sales')
      .select('*')
      .eq('store_id', storeId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching sales:',
  )
}

export async function getSaleItems(saleId: string): Promise<SaleItem[]> {
  return unwrap(
    await backendClient
      .from('sale_items')
      .select('*')
      .eq('sale_id', saleId)
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
    `Error fetching sale items for sale ${saleId}:`,
  )
}

/** What Paystack settled is a Paystack payment, whichever method the cashier chose. */
export function resolveSalePaymentMethod(
  method: string,
  paymentDetails?: { provider?: string | null } | null,
): string {
  return paymentDetails?.provider === 'paystack' ? 'paystack' : method
}

/** An in-store sale in the shape of an order, in which reports merge it with those of the online store. */
export interface ChannelOrder {
  id: string
  created_at: string
  customer_id: string | null
  total_amount: number
  payment_status: 'paid'
  order_status: 'completed'
  source: 'pos'
  items: { quantity: number; unit_price: number; product_id: string | null; name: string }[]
}

/** What a line was called when it was sold. Older sales keep the line as a text. */
function nameOf(snapshot: Json): string {
  if (typeof snapshot === 'string') {
    try {
      return nameOf(JSON.parse(snapshot))
    } catch {
      return 'Item'
    }
  }
  if (typeof snapshot !== 'object' || snapshot === null || Array.isArray(snapshot)) return 'Item'
  return String(snapshot.name || snapshot.product_name || 'Item')
}

/** The sales from one moment to another, both included, the newest first. */
export async function getSalesByDateRange(
  startTime: string,
  endTime: string,
  storeId: string,
): Promise<ChannelOrder[]> {
  await setStoreContext(storeId)
  const sales = unwrap(
    await backendClient
      .from('sales')
      .select('*, sale_items(id, quantity, price, subtotal, inventory_id, items)')
      .eq('store_id', storeId)
      .gte('created_at', startTime)
      .lte('created_at', endTime)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching sales by date range:',
  )
  return sales.map((sale) => ({
    id: sale.id,
    created_at: sale.created_at,
    customer_id: sale.customer_id,
    total_amount: sale.total,
    payment_status: 'paid',
    order_status: 'completed',
    source: 'pos',
    items: sale.sale_items.map((item) => ({
      quantity: item.quantity,
      unit_price: item.price,
      product_id: item.inventory_id,
      name: nameOf(item.items),
    })),
  }))
}

/** One sale, for whoever holds its receipt; the error of an unknown one has the code PGRST116. */
export async function getPublicSale(saleId: string) {
  if (!saleId) throw new Error('Transaction ID is required for public lookup')
  return unwrap(
    await backendClient.rpc('get_public_sale', { p_sale_id: saleId }).single(),
    `Error fetching public transaction with ID ${saleId}:`,
  )
}

export type PublicSale = Awaited<ReturnType<typeof getPublicSale>>

export interface TodaySalesStats {
  todaysSales: number
  transactions: number
  averageSale: number
  itemsSold: number
  /** In percent of yesterday's sales. */
  revenueGrowth: number
  revenueGrowthPositive: boolean
}

/** Today's figures, the day being the open store's. As in the reports, an exchange brings in no money. */
export async function getTodaySalesStats(storeId: string): Promise<TodaySalesStats> {
  await setStoreContext(storeId)
  const timeZone = timeZoneOf(readOpenStore())
  const startOf = (period: 'today' | 'yesterday') => getReportPeriodRange({ period, timeZone }).start
  const today = startOf('today')
  const totalsSince = (start: string) =>
    backendClient
      .from('sales')
      .select('total')
      .eq('store_id', storeId)
      .neq('payment_method', 'exchange')
      .gte('created_at', start)
      .limit(DEFAULT_QUERY_CAP)
  const answers = await Promise.all([
    totalsSince(today),
    totalsSince(startOf('yesterday')).lt('created_at', today),
    // Summed by variant: a busy day has more lines than a list returns.
    backendClient.rpc('sum_sold_items', { p_store_id: storeId, p_from: today }),
  ])
  for (const { error } of answers) if (error) throw new PostgrestError(error)
  const [now, before, items] = answers
  const sum = (sales: { total: number }[] | null) =>
    roundToCents((sales ?? []).reduce((total, sale) => total + sale.total, 0))
  const todaysSales = sum(now.data)
  const yesterdaysSales = sum(before.data)
  const transactions = now.data?.length ?? 0
  const revenueGrowth = yesterdaysSales > 0 ? ((todaysSales - yesterdaysSales) / yesterdaysSales) * 100 : 0
  return {
    todaysSales,
    transactions,
    averageSale: transactions ? todaysSales / transactions : 0,
    itemsSold: (items.data ?? []).reduce((total, item) => total + item.quantity, 0),
    revenueGrowth,
    revenueGrowthPositive: revenueGrowth >= 0,
  }
}
