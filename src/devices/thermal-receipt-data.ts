import type { CurrencyDescriptor } from '@/foundation/money/money'

export interface ThermalReceiptItem {
  name: string
  quantity: number
  price: number
  total: number
  discount?: number
  /** Of goods whose units have codes of their own, such as serial numbers. */
  unitCodes?: string[]
}

/** What the receipt of a thermal printer is made of. */
export interface ThermalReceipt {
  store: { name: string; address?: string; phone?: string; email?: string; taxId?: string }
  saleId: string
  receiptNumber: string
  date: Date
  /** The store's; without one the date is printed in that of the device. */
  timeZone?: string
  cashier?: string
  customerName?: string
  customerPhone?: string
  items: ThermalReceiptItem[]
  subtotal: number
  discount: number
  tax: number
  /** In percent. */
  taxRate?: number
  /** The prices hold the tax, so the total doesn't add it again. */
  isTaxIncluded?: boolean
  total: number
  paymentMethod: string
  amountPaid?: number
  changeGiven?: number
  notes?: string
  currency?: CurrencyDescriptor
}

export interface ThermalPrintSettings {
  /** "58mm", "80mm" or "a4". */
  paperSize: string
  printLogo: boolean
  printQRCode: boolean
  printBarcode: boolean
  footer: string
}
