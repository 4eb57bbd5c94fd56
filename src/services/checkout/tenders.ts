import type { Row } from '@/foundation/backend/records'
import { roundToCents } from '@/foundation/money/money'
import type { FreeItem } from '@/services/checkout/cart'
import { isPaymentProviderAvailable } from '@/services/checkout/payment-regions'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'
import type { AutomaticTax, CheckoutTotals, ChosenOffers } from '@/services/checkout/totals'
import {
  type DirectMethod,
  isDirectMethod,
  isLinkMethod,
  PAYMENT_METHODS,
  type PaymentProvider,
  settingOf,
  TILL_METHOD_IDS,
  TILL_METHODS,
  type TillMethod,
} from '@/services/payments/payment-methods'
import type { PaymentSettings } from '@/services/settings/store-settings-service'

export type PendingC2bPayment = Row<'pending_c2b_payments'>

export interface PaymentMethodOption {
  id: string
  name: string
}

/** A merchant's own payment provider that the till offers. */
export type CustomPaymentProvider = PaymentMethodOption

interface StoreRegion {
  country: string | null | undefined
  currencyCode: string | null | undefined
}

/** The store's payment methods at the till; empty until its settings have loaded. */
export function availablePaymentMethods(
  settings: PaymentSettings | null,
  { country, currencyCode }: StoreRegion,
  customProviders: CustomPaymentProvider[],
): PaymentMethodOption[] {
  if (!settings) return []
  const isOn = (id: TillMethod) =>
    settings[`${id}_instore`] || settings[id === 'mpesa_c2b' ? 'mpesa_c2b_enabled' : id]
  return [
    ...TILL_METHOD_IDS.filter((id) => isOn(id) && isPaymentProviderAvailable(id, country, currencyCode)).map(
      (id) => ({ id, name: TILL_METHODS[id].tillName }),
    ),
    ...customProviders,
  ]
}

/** The one to propose: the merchant's default, of which M-Pesa has two kinds, else the first. */
export const usualPaymentMethod = (methods: PaymentMethodOption[], settings: PaymentSettings | null) =>
  methods.find(({ id }) => id.replace('_c2b', '') === settings?.default_payment_method) ?? methods[0]

type Environments = Partial<Pick<PaymentSettings, `${PaymentProvider}_environment`>>

/** The methods that take no real money yet. */
export function sandboxProviders(settings: Environments | null): Set<string> {
  return new Set(
    TILL_METHOD_IDS.filter((id) => {
      const method = settingOf(id)
      if (method === 'cash') return false
      const environment = settings?.[`${method}_environment`]
      return environment?.toLowerCase() !== PAYMENT_METHODS[method].environments.live
    }),
  )
}

/** Whether the customer pays by a link that the till shows as a QR code. */
export function usesQrFlow(method: string, customProviders: CustomPaymentProvider[]): boolean {
  return isLinkMethod(method) || customProviders.some(({ id }) => id === method)
}

/** Below 0 while too little was received; 0 before anything was typed. */
export function cashChange(cashAmount: string, total: number): number {
  const received = Number.parseFloat(cashAmount)
  return Number.isNaN(received) ? 0 : roundToCents(received - total)
}

export interface TenderInput {
  method: string
  cashAmount: string
  phoneNumber: string
}

const IS_READY: Record<DirectMethod, (tender: TenderInput, total: number) => boolean> = {
  cash: ({ cashAmount }, total) => Number.parseFloat(cashAmount) >= total,
  mpesa: ({ phoneNumber }) => phoneNumber.trim() !== '',
  mpesa_c2b: () => false,
}

/** Whether the tender has all that completing the sale needs. A link and the store's own number wait for the money. */
export function isTenderReady(tender: TenderInput, total: number): boolean {
  const { method } = tender
  if (isDirectMethod(method)) return IS_READY[method](tender, total)
  return method !== '' && !isLinkMethod(method)
}

/** In the format of the M-Pesa API: the country code replaces the leading 0. */
export const toMpesaPhone = (phoneNumber: string) => phoneNumber.trim().replace(/^0/, '254')

/** The source of the payment confirmation. */
export interface Confirmation {
  provider: string
  reference: string | null
  channel?: string | null
  /** The phone that paid. */
  sender?: string | null
  /** For a payment to the store's M-Pesa number. */
  c2bPaymentId?: string
}

/** What a sale keeps of the payment that pays for it. */
const paymentFields = ({ provider, reference, channel, sender, c2bPaymentId }: Confirmation) => ({
  provider,
  reference,
  ...(channel && { paystackChannel: channel }),
  ...(sender && { phoneNumber: sender }),
  ...(c2bPaymentId && { type: 'c2b' as const, c2bPaymentId, transactionId: reference }),
})

/** The payment method of the till that a provider belongs to. */
export const methodOf = (provider: string) => (provider === 'mpesa_api' ? 'mpesa' : provider)

/** The sale with the payment that has come, which the customer may have made by another method than the last one asked. */
export function withPayment(details: PosPaymentDetails, confirmation: Confirmation): PosPaymentDetails {
  const method = methodOf(confirmation.provider)
  const { type: _, phoneNumber: __, ...others } = details
  return { ...(method === details.method ? details : others), method, ...paymentFields(confirmation) }
}

export interface SaleFigures {
  checkoutKey: string
  totals: CheckoutTotals
  tax: AutomaticTax | null
  offers: ChosenOffers
  freeItems: FreeItem[]
}

function tenderFields(tender: TenderInput, total: number) {
  switch (tender.method) {
    case 'cash':
      return {
        amountPaid: Number.parseFloat(tender.cashAmount) || 0,
        change: cashChange(tender.cashAmount, total),
      }
    case 'mpesa':
      return { type: 'stk' as const, phoneNumber: tender.phoneNumber }
    default:
      return {}
  }
}

/** The tender's result, for the commit, the receipts and the sales history. */
export function buildPaymentDetails(
  tender: TenderInput,
  confirmation: Confirmation,
  { checkoutKey, totals, tax, offers, freeItems }: SaleFigures,
): PosPaymentDetails {
  const named = ({ id, name, type }: { id: string; name: string; type: string | null }) => ({
    id,
    name,
    type: type ?? '',
  })
  return {
    checkoutKey,
    method: tender.method,
    ...tenderFields(tender, totals.total),
    ...paymentFields(confirmation),
    total: totals.total,
    tax: totals.tax,
    subtotalBeforeTax: totals.subtotalBeforeTax,
    pricesIncludeTax: totals.pricesIncludeTax,
    promotionDiscount: totals.promotionDiscount,
    campaignDiscount: totals.campaignDiscount,
    automationDiscount: totals.automationDiscount,
    giftCardDiscount: totals.giftCardDiscount,
    taxRate: totals.taxRate,
    taxBreakdown: tax?.breakdown ?? null,
    taxSource: tax?.tax_source ?? null,
    giftCardId: offers.giftCard?.id ?? null,
    giftCardCode: offers.giftCard?.code ?? null,
    automationRuleId: offers.automationRule?.id ?? null,
    automationRuleName: offers.automationRule?.name ?? null,
    appliedPromotions: offers.appliedPromotions.map(named),
    appliedCampaigns: offers.appliedCampaigns.map(named),
    promotionDiscounts: totals.promotionDiscounts.map(({ promotion, discount }) => ({
      promotionId: promotion.id,
      discount,
    })),
    campaignDiscounts: totals.campaignDiscounts.map(({ campaign, discount }) => ({
      campaignId: campaign.id,
      discount,
    })),
    freeItems: freeItems.map((item) => ({
      originalProductId: item.originalProductId,
      productId: item.id,
      variantId: item.variant_id,
      name: item.name,
      quantity: item.quantity,
    })),
  }
}
