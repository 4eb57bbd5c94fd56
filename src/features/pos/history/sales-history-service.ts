import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { SalesFilter } from './history-filter'

export const PAGE_SIZE = 25
/** The export batch size: on the embedded database each batch blocks the tills. */
const BATCH_SIZE = 2000

async function findSales(storeId: string, filter: SalesFilter, offset: number, limit: number) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('find_sales', {
      p_store_id: storeId,
      p_filter: filter,
      p_offset: offset,
      p_limit: limit,
    }),
    'Error fetching sales:',
  )
}

/** A sale as this page lists it. */
export type ListedSale = Awaited<ReturnType<typeof findSales>>[number]

/** One page of the matching sales, newest first. */
export function getSalesPage(storeId: string, filter: SalesFilter, page: number): Promise<ListedSale[]> {
  return findSales(storeId, filter, (page - 1) * PAGE_SIZE, PAGE_SIZE)
}

export async function countSales(storeId: string, filter: SalesFilter): Promise<number> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('count_sales', { p_store_id: storeId, p_filter: filter }),
    'Error counting sales:',
  )
}

/** All matching sales, newest first. Keyset pagination keeps new sales from shifting the batches. */
export async function getAllSales(
  storeId: string,
  filter: SalesFilter,
  onProgress: (read: number) => void = () => undefined,
): Promise<ListedSale[]> {
  const sales: ListedSale[] = []
  for (;;) {
    const lastMoment = sales.at(-1)?.created_at ?? filter.until
    const readOfThatMoment = sales.filter((sale) => sale.created_at === lastMoment).length
    const batch = await findSales(storeId, { ...filter, until: lastMoment }, readOfThatMoment, BATCH_SIZE)
    sales.push(...batch)
    onProgress(sales.length)
    if (batch.length < BATCH_SIZE) return sales
  }
}

/** One seller's totals. */
export interface UserSalesStats {
  userId: string
  name: string
  role: string
  transactions: number
  totalSales: number
  avgTransaction: number
}

/** The sellers of the matching sales, top sellers first. */
export async function computeUserStats(storeId: string, filter: SalesFilter): Promise<UserSalesStats[]> {
  await setStoreContext(storeId)
  const people = unwrap(
    await backendClient.rpc('sales_by_user', { p_store_id: storeId, p_filter: filter }),
    'Error adding up sales by user:',
  )
  return people.map((person) => ({
    userId: person.user_id ?? '',
    name: person.name || 'System',
    role: person.role || 'N/A',
    transactions: person.transactions,
    totalSales: person.total_sales,
    avgTransaction: person.total_sales / person.transactions,
  }))
}

export interface MarketingSummary {
  totalTransactions: number
  /** With those without marketing. */
  totalTransactionsCount: number
  totalMarketingDiscount: number
  promotionDiscount: number
  campaignDiscount: number
  giftCardDiscount: number
  automationDiscount: number
}

/** What offers took off the sales that fit, which the filter limits to those with marketing. */
export async function getMarketingSummary(storeId: string, filter: SalesFilter): Promise<MarketingSummary> {
  const { marketing: _, ...otherFilters } = filter
  const totalTransactionsCount = await countSales(storeId, otherFilters)
  const sums = unwrap(
    await backendClient.rpc('sum_sales_offers', { p_store_id: storeId, p_filter: filter }),
    'Error adding up what offers took off:',
  )
  return {
    totalTransactions: sums.transactions,
    totalTransactionsCount,
    totalMarketingDiscount: sums.promotions + sums.campaigns + sums.gift_cards + sums.automation,
    promotionDiscount: sums.promotions,
    campaignDiscount: sums.campaigns,
    giftCardDiscount: sums.gift_cards,
    automationDiscount: sums.automation,
  }
}

/** Everyone who ever sold something here, as choices by name. */
export async function getSellers(storeId: string): Promise<{ value: string; label: string }[]> {
  await setStoreContext(storeId)
  const sellers = unwrap(
    await backendClient.rpc('list_sellers', { p_store_id: storeId }),
    'Error fetching the people who sold:',
  )
  return sellers
    .map(({ user_id, name, role }) => ({ value: user_id, label: role ? `${name} (${role})` : name }))
    .sort((one, other) => one.label.localeCompare(other.label))
}
