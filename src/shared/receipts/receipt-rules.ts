import { capitalizeWords } from '@/foundation/text/words'
import { knownPaymentLabel } from '@/services/payments/payment-methods'
import type { PrinterSettings } from '@/services/settings/store-settings-service'
import type { PageGeometry } from '@/shared/pdf/page-writer'
import type { ReceiptData } from '@/shared/receipts/receipt-data'

export const mmToPoints = (mm: number) => mm * 2.83465

/** Wider margins would leave no room for text on a narrow roll. */
const WIDEST_MARGIN_MM = 20

/** The store's own paper, copies and footer. The settings keep an empty number as 0. */
export function receiptLayout(row: PrinterSettings | undefined): ReceiptData['printerSettings'] {
  if (!row) return undefined
  const margin = (mm: number | null) => (mm ? mmToPoints(Math.min(mm, WIDEST_MARGIN_MM)) : null)
  return {
    paper_size: row.paper_size,
    copies: row.copies || 1,
    footer: row.footer,
    margin_top: margin(row.margin_top),
    margin_left: margin(row.margin_left),
    margin_right: margin(row.margin_right),
  }
}

export function pageGeometry(settings: ReceiptData['printerSettings'] = {}): PageGeometry {
  const { paper_size: paper, margin_top: top, margin_left: left, margin_right: right } = settings
  const margins = { top: top ?? 15, bottom: top ?? 15, left: left ?? 10, right: right ?? 10 }
  if (paper === 'a4') return { width: 595.28, height: 841.89, ...margins }
  return { width: mmToPoints(paper === '58mm' ? 58 : 80), ...margins }
}

interface Place {
  address?: string | null
  city?: string | null
  country?: string | null
}

/** "Nairobi, Kenya", unless the address ends so already. */
export function cityLine({ address, city, country }: Place): string {
  const line = [city, country].filter(Boolean).join(', ')
  return address?.endsWith(line) ? '' : line
}

export const paymentMethodLabel = (method: string) =>
  knownPaymentLabel(method.toLowerCase()) ?? capitalizeWords(method)

/** "M-Pesa and Stripe". */
export const paymentMethodLabels = (methods: string[]) => methods.map(paymentMethodLabel).join(' and ')

/** "2547***123": enough for the customer to know the number again. */
export function maskPhoneNumber(phone: string): string {
  const digits = phone.replace(/\D/g, '')
  return digits.length < 6 ? phone : `${digits.slice(0, 4)}***${digits.slice(-3)}`
}

/** Bars and gaps that look like a code and differ from sale to sale; no scanner reads them. */
export function pseudoBarcodePattern(text: string): string {
  return Array.from({ length: text.length }, (_, index) => {
    const digit = text.charCodeAt(index) % 10
    return (digit < 5 ? '||' : '|') + (digit % 2 ? '  ' : ' ')
  }).join('')
}

const RECEIPT_TIME: Intl.DateTimeFormatOptions = {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
}

/** Stores name their country themselves. */
const MONTH_FIRST = /^(USA?$|United States)/i

/**
 * "25/12/2025, 14:03:22", or with the month first where people read it so. In the store's zone if it has a valid one, else in
 * that of the device.
 */
export function formatReceiptTime(
  time: string | Date,
  { timeZone, country }: { timeZone?: string; country?: string | null } = {},
): string {
  const locale = MONTH_FIRST.test(country ?? '') ? 'en-US' : 'en-KE'
  try {
    return new Date(time).toLocaleString(locale, { ...RECEIPT_TIME, timeZone })
  } catch {
    return new Date(time).toLocaleString(locale, RECEIPT_TIME)
  }
}

export interface ReceiptDeduction {
  name: string
  amount: number
}

/** What was taken off, each offer by its name where the sale tells them apart. */
export function receiptDeductions(details: ReceiptData['paymentDetails'] = {}): ReceiptDeduction[] {
  const nameOf = (offers: { id: string; name: string }[] | undefined, id: string, otherwise: string) =>
    offers?.find((offer) => offer.id === id)?.name || otherwise
  const promotions = details.promotionDiscounts?.length
    ? details.promotionDiscounts.map(({ promotionId, discount }) => ({
        name: nameOf(details.appliedPromotions, promotionId, 'Promotion'),
        amount: discount,
      }))
    : [{ name: 'Promotion', amount: details.promotionDiscount ?? 0 }]
  const campaigns = details.campaignDiscounts?.length
    ? details.campaignDiscounts.map(({ campaignId, discount }) => ({
        name: nameOf(details.appliedCampaigns, campaignId, 'Campaign'),
        amount: discount,
      }))
    : [{ name: 'Campaign', amount: details.campaignDiscount ?? 0 }]
  return [
    ...promotions,
    ...campaigns,
    { name: 'Reward', amount: details.automationDiscount ?? 0 },
    { name: 'Gift Card', amount: details.giftCardDiscount ?? 0 },
  ].filter(({ amount }) => amount > 0)
}
