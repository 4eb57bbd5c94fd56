import type { CurrencyDescriptor } from '@/foundation/money/money'
import type { StoreDetails } from '@/services/checkout/cart'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'
import type { PrinterSettings } from '@/services/settings/store-settings-service'

export interface ReceiptItem {
  name: string
  quantity: number
  /** Of one unit. */
  price: number
  isFree?: boolean
  /** Of goods whose units have codes of their own, such as serial numbers. */
  unitCodes?: string[]
}

/** What the PDF receipt of a sale is made of. */
export interface ReceiptData {
  items: ReceiptItem[]
  /** Of the lines that are not free. */
  subtotal: number
  tax: number
  total: number
  paymentMethod: string
  paymentDetails?: Partial<PosPaymentDetails> & { transactionCode?: string }
  storeDetails?: StoreDetails
  /** The sale's id. */
  transactionId?: string
  /** Now, unless given. */
  saleTimestamp?: string
  /** The cashier's name. */
  servedByUser?: string
  pricesIncludeTax?: boolean
  /** In percent; null where the goods have different rates. */
  taxRate?: number | null
  currency?: CurrencyDescriptor
  /** Margins are in points. */
  printerSettings?: Partial<
    Pick<PrinterSettings, 'paper_size' | 'margin_top' | 'margin_left' | 'margin_right' | 'copies' | 'footer'>
  >
}
