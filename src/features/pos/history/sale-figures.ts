import type { SaleItem } from '@/services/sales/sales-service'
import type { ListedSale } from './sales-history-service'

export function customerLabel(sale: Pick<ListedSale, 'customer_id' | 'customer_name'>): string {
  return sale.customer_id ? sale.customer_name || 'Deleted customer' : 'Walk-in'
}

export const sellerOf = (sale: Pick<ListedSale, 'processed_by_name'>) => sale.processed_by_name || 'System'

type Offers = Pick<
  ListedSale,
  'applied_promotions' | 'applied_campaigns' | 'used_gift_cards' | 'applied_automation_rules'
>

export type MarketingCounts = Record<'promotions' | 'campaigns' | 'giftCards' | 'automation', number>

export function countMarketing(sale: Offers): MarketingCounts {
  return {
    promotions: sale.applied_promotions.length,
    campaigns: sale.applied_campaigns.length,
    giftCards: sale.used_gift_cards.length,
    automation: sale.applied_automation_rules.length,
  }
}

/** Older sales keep their tax in another column. */
export const taxOf = (sale: Pick<ListedSale, 'tax_amount' | 'tax'>) => sale.tax_amount ?? sale.tax ?? 0

/** Plus an epsilon for floating-point error. */
const HALF_CENT = 0.005_001

type Taxed = Pick<ListedSale, 'total' | 'tax_amount' | 'tax' | 'discount_breakdown'>

/** Whether prices included tax, and the rate. A sale stores neither, so both are derived from its amounts. */
export function taxTerms(
  sale: Taxed,
  { storeRate = 0, lines = 1, itemsTotal = 0 } = {},
): { pricesIncludeTax: boolean; taxRate: number } {
  const tax = taxOf(sale)
  const {
    // Exchanges and paid invoices don't record it.
    subtotal = itemsTotal,
    total_discounts: off = 0,
    gift_cards_total: byCard = 0,
  } = sale.discount_breakdown ?? {}
  const taxedAmount = sale.total + byCard - tax
  if (tax <= 0 || taxedAmount <= 0) return { pricesIncludeTax: false, taxRate: 0 }
  const pricesIncludeTax = Math.abs(subtotal - off - sale.total) < tax / 2
  const missedBy = (rate: number) =>
    Math.abs(
      tax - (pricesIncludeTax ? ((taxedAmount + tax) * rate) / (100 + rate) : (taxedAmount * rate) / 100),
    )
  // Each line may have been rounded by itself.
  if (storeRate > 0 && missedBy(storeRate) <= lines * HALF_CENT)
    return { pricesIncludeTax, taxRate: storeRate }
  // The store had another rate then: the roundest that gives this tax, as on a small sale the quotient alone is off.
  const rates = [0, 1, 2, 3].map((digits) => Number(((100 * tax) / taxedAmount).toFixed(digits)))
  return { pricesIncludeTax, taxRate: rates.find((rate) => missedBy(rate) <= HALF_CENT) ?? rates[2] ?? 0 }
}

/** A tax service may have charged the goods different rates, rounding each several times. */
export function areTaxedAlike(lines: Pick<SaleItem, 'subtotal' | 'own_discount' | 'own_tax'>[]): boolean {
  const taxed = lines.map((line) => ({ value: line.subtotal - line.own_discount, tax: line.own_tax }))
  const rate =
    taxed.reduce((sum, { tax }) => sum + (tax ?? 0), 0) / taxed.reduce((sum, { value }) => sum + value, 0)
  return !taxed.some(({ value, tax }) => tax !== null && Math.abs(tax - rate * value) > 0.03)
}

/** What the tax was charged on, where prices include it; else the subtotal, which older sales don't record. */
export function subtotalBeforeTax(sale: Taxed & Pick<ListedSale, 'subtotal_before_tax'>): number {
  const { subtotal = 0, gift_cards_total = 0 } = sale.discount_breakdown ?? {}
  if (taxTerms(sale).pricesIncludeTax) return sale.total + gift_cards_total - taxOf(sale)
  return sale.subtotal_before_tax ?? subtotal - taxOf(sale)
}
