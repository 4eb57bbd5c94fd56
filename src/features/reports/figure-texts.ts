import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'

export const percentText = (value: number, decimals = 1) => `${value.toFixed(decimals)}%`

export const growthText = (growth: number) =>
  `${growth >= 0 ? '+' : ''}${percentText(growth)} from last period`

/** Total revenue, on the same pages, is what customers paid at first: with tax, and before returns. */
export const PRODUCT_FIGURES = 'after returns, without tax'

/** A share too small to round to 0.1% still shows that there is something. */
export const shareText = (share: number) => (share > 0 && share < 0.05 ? '<0.1%' : percentText(share))

/** Receipts call both kinds of M-Pesa the same; reports have a row for each. */
export const methodName = (method: string) =>
  method === 'mpesa_c2b' ? 'M-Pesa C2B' : paymentMethodLabel(method)
