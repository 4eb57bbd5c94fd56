/*
 * Rebuilds the PDF receipt of a past sale from stored data. The listed sale supplies the total,
 * payment and discounts; its lines, the tax settings and the printer settings are fetched for each
 * download. The hook keeps the ids of the sales being worked on, so that a list can show progress
 * per row, and reports the result by toast.
 */
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { toStoreDetails } from '@/services/checkout/cart'
import { getSaleItems } from '@/services/sales/sales-service'
import { getPrinterSettings } from '@/services/settings/store-settings-service'
import { getTaxSettings } from '@/services/settings/tax-settings-service'
import { downloadReceiptPdf } from '@/shared/receipts/receipt-files'
import { receiptLayout } from '@/shared/receipts/receipt-rules'
import { toast } from '@/ui/toast'
import { areTaxedAlike, sellerOf, taxOf, taxTerms } from './sale-figures'
import { toReceiptItem } from './sale-lines'
import type { ListedSale } from './sales-history-service'

/** Downloads receipts of past sales again; several may be in flight at once. */
export function useReceiptDownload() {
  const { store, storeId } = useCurrentStore()
  const { currency } = useCurrency()
  const [downloading, setDownloading] = useState<ReadonlySet<string>>(new Set())

  // Takes the store id as a parameter because the hook's own may be missing; the caller has
  // checked it. Any failed read or PDF step rejects, and downloadSaleReceipt handles that.
  const build = async (storeId: string, sale: ListedSale) => {
    // The three reads don't depend on each other, so they run together. Only the first row of the
    // printer settings is used; it is undefined if there is none.
    const [lines, taxes, [printer]] = await Promise.all([
      getSaleItems(sale.id),
      getTaxSettings(storeId),
      getPrinterSettings(storeId),
    ])
    // May be absent, in which case each discount below counts as 0. Only the totals per kind are
    // passed on, so the lists of single discounts stay empty.
    const sums = sale.discount_breakdown
    // A line without a subtotal counts as 0: 10, null and 5.50 give 15.50.
    const subtotal = lines.reduce((sum, line) => sum + (line.subtotal || 0), 0)
    // The order of the spreads matters: taxRate null comes after taxTerms, so it replaces the rate
    // found there when the lines aren't taxed alike and no single rate would fit.
    await downloadReceiptPdf({
      items: lines.map(toReceiptItem),
      subtotal,
      tax: taxOf(sale),
      ...taxTerms(sale, {
        storeRate: taxes?.default_tax_rate ?? 0,
        lines: lines.length,
        itemsTotal: subtotal,
      }),
      ...(!areTaxedAlike(lines) && { taxRate: null }),
      total: sale.total,
      paymentMethod: sale.payment_method || 'Unknown',
      paymentDetails: {
        method: sale.payment_method || 'Unknown',
        change: sale.change ?? 0,
        total: sale.total,
        promotionDiscount: sums?.promotions_total ?? 0,
        campaignDiscount: sums?.campaigns_total ?? 0,
        automationDiscount: sums?.automation_total ?? 0,
        giftCardDiscount: sums?.gift_cards_total ?? 0,
        promotionDiscounts: [],
        campaignDiscounts: [],
      },
      storeDetails: store ? toStoreDetails(store) : undefined,
      transactionId: sale.id,
      saleTimestamp: sale.created_at,
      servedByUser: sellerOf(sale),
      currency,
      printerSettings: receiptLayout(printer),
    })
  }

  const downloadSaleReceipt = async (sale: ListedSale) => {
    if (!storeId) {
      toast({ title: 'Error', description: 'No store selected', variant: 'destructive' })
      return
    }
    // Copies the set from its latest state, since React needs a new object to see the change and
    // another download may have added its id meanwhile.
    setDownloading((before) => new Set(before).add(sale.id))
    try {
      await build(storeId, sale)
      toast({ title: 'Success', description: 'Receipt downloaded successfully', variant: 'success' })
    } catch {
      toast({
        title: 'Error',
        description: 'Failed to download receipt. Please try again.',
        variant: 'destructive',
      })
    }
    // Reached after success and failure alike, because the catch above doesn't rethrow. It removes
    // just this sale's id and leaves the other downloads marked.
    setDownloading((before) => new Set([...before].filter((id) => id !== sale.id)))
  }
  return { downloading, downloadSaleReceipt }
}
