import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import type { CartItem } from '@/services/checkout/cart'
import { createPendingC2bPayment, sendMpesaPush } from '@/services/checkout/mpesa'
import { openPaymentLink } from '@/services/checkout/payment-links'
import {
  buildPaymentDetails,
  type CustomPaymentProvider,
  cashChange,
  isTenderReady,
  methodOf,
  type PaymentMethodOption,
  type SaleFigures,
  usesQrFlow,
  usualPaymentMethod,
} from '@/services/checkout/tenders'
import { confirmationOf, type TillPayment } from '@/services/checkout/till-payments'
import { EMPTY_CHECKOUT_TOTALS } from '@/services/checkout/totals'
import { type DirectMethod, isDirectMethod } from '@/services/payments/payment-methods'
import type { PaymentSettings } from '@/services/settings/store-settings-service'
import { moneyText, parseMoney } from '@/ui/money-text'
import { usePassingNotices } from '@/ui/use-notify'
import { type TenderedSale, useSaleMemory } from '../cart-memory'
import { usePayment } from './use-payment'
import { useTillPayments } from './use-till-payments'

const CENTS = 2

interface TenderInput {
  cart: CartItem[]
  figures: SaleFigures
  /** The totals match the current selection. */
  isCurrent: boolean
  methods: PaymentMethodOption[]
  customProviders: CustomPaymentProvider[]
  paymentSettings: PaymentSettings | null
  customerId: string
  /** Where a provider sends its receipt. */
  email: string
  onComplete: (sale: TenderedSale) => Promise<void>
}

interface PaymentRequests {
  input: TenderInput
  method: string
  phoneNumber: string
  /** What the customer is still to pay. */
  due: number
  canStart: boolean
  saleBy: (provider: string) => TenderedSale
  begin: ReturnType<typeof usePayment>['begin']
  onAskedByTill: (amount: number) => void
}

/** How each method asks the customer for the money. */
function usePaymentRequests({
  input,
  method,
  phoneNumber,
  due,
  canStart,
  saleBy,
  begin,
  onAskedByTill,
}: PaymentRequests) {
  const { figures, paymentSettings, customerId, email } = input
  const { checkoutKey } = figures
  const { currency } = useCurrency()
  const { notifyError, notifyInfo } = usePassingNotices()

  function startQrPayment() {
    if (!canStart) return
    void begin(
      saleBy(method),
      async (storeId) => {
        const link = await openPaymentLink({
          storeId,
          checkoutKey,
          method,
          amount: due,
          email,
          customerId,
          currency,
        })
        return { step: 'awaited', payment: { asked: link, sale: saleBy(method) } }
      },
      'Could not start payment',
    )
  }

  function startC2BFlow() {
    if (!canStart) return
    onAskedByTill(due)
    void begin(
      saleBy('mpesa_c2b'),
      async (storeId) => {
        const minutes = paymentSettings?.mpesa_c2b_timeout_minutes ?? undefined
        const pending = await createPendingC2bPayment(storeId, due, phoneNumber.trim(), minutes, checkoutKey)
        return { step: 'till', pendingId: pending.id, shillings: pending.shillings }
      },
      'Could not start M-Pesa payment',
    )
  }

  function takeCash() {
    void begin(null, async () => ({ step: 'paid', sale: saleBy('cash') }), 'Payment failed', {
      unknown: 'Unknown error',
    })
  }

  function sendPush() {
    const askedPayment = { method, id: newId(), url: null }
    void begin(
      saleBy('mpesa_api'),
      async (storeId) => {
        const request = { checkoutKey, paymentId: askedPayment.id }
        const push = await sendMpesaPush(storeId, phoneNumber, due, request)
        const { success, message, paymentId: id } = push
        if (success === false || !id) {
          notifyError('STK Push failed', message)
          return { step: 'open' }
        }
        notifyInfo(`STK Push sent to ${phoneNumber}. Waiting for customer confirmation...`)
        return { step: 'awaited', payment: { asked: { ...askedPayment, id }, sale: saleBy('mpesa_api') } }
      },
      'Payment failed',
      { unknown: 'Unknown error', asked: askedPayment },
    )
  }

  const takePayment: Record<DirectMethod, () => void> = {
    cash: takeCash,
    mpesa: sendPush,
    mpesa_c2b: startC2BFlow,
  }

  return { startQrPayment, startC2BFlow, takePayment }
}

/** The sale's tender: the selected method, its inputs and its actions. */
export function useTender(input: TenderInput) {
  const { cart, figures, isCurrent, methods, paymentSettings, customerId, onComplete } = input
  const { checkoutKey } = figures
  const memory = useSaleMemory()
  const { stage, begin, completePaymentAndSale, ...payment } = usePayment({
    checkoutKey,
    methods,
    onComplete,
  })
  const paidSale = stage.step === 'paid' ? stage.sale : null
  const heldSale = stage.step === 'awaited' ? stage.payment.sale : paidSale
  const [chosenMethod, setChosenMethod] = useState(heldSale?.details.method ?? memory.recall().method)
  const [askedByTill, setAskedByTill] = useState(() => memory.recall().askedByTill)
  const [phoneNumber, setPhoneNumber] = useState(heldSale?.details.phoneNumber ?? '')
  const [typedCash, setTypedCash] = useState(moneyText(heldSale?.details.amountPaid, CENTS) || null)

  const total = heldSale?.details.total ?? figures.totals.total
  const hasTotal = heldSale !== null || figures.totals !== EMPTY_CHECKOUT_TOTALS
  const till = useTillPayments({
    checkoutKey,
    total,
    pendingId: stage.step === 'till' ? stage.pendingId : null,
    enabled: !paidSale && methods.some(({ id }) => id !== 'cash'),
  })
  /** The customer's money is there; a link or a push that brought it completes the sale by itself. */
  const isReceived = hasTotal && till.main !== undefined && till.missing <= 0 && stage.step !== 'awaited'
  // Providers reject a zero amount.
  const isCovered = hasTotal && total === 0 && methods.length > 0
  const usual = usualPaymentMethod(methods, paymentSettings)
  const method = heldSale?.details.method ?? (isCovered ? 'cash' : (chosenMethod ?? usual?.id ?? ''))
  const proposedCash = isCurrent ? moneyText(total, CENTS) : ''
  const cashText = (isCovered ? null : typedCash) ?? proposedCash
  const cashAmount = String(parseMoney(cashText, CENTS) ?? '')
  const tender = { method, cashAmount, phoneNumber }
  const usesOwnButton = usesQrFlow(method, input.customProviders)

  const saleBy = (provider: string, reference: string | null = null): TenderedSale => ({
    cart,
    customerId,
    details: buildPaymentDetails(tender, { provider, reference }, figures),
  })

  /** Cash pays a sale whole. With the rest alone in the drawer, that would miss what has been paid. */
  const isPartlyPaid = method === 'cash' && till.received.length > 0
  const c2bWaiting = stage.step === 'till' && !isReceived
  const isWaiting = stage.step === 'asking' || stage.step === 'awaited' || c2bWaiting
  const isCompleteDisabled =
    payment.isPrinting ||
    (!paidSale &&
      (isWaiting ||
        !isCurrent ||
        (!isReceived && (till.isUnsure || usesOwnButton || isPartlyPaid || !isTenderReady(tender, total)))))
  const canStart = isCurrent && total > 0 && !till.isUnsure

  const { startQrPayment, startC2BFlow, takePayment } = usePaymentRequests({
    input,
    method,
    phoneNumber,
    due: till.missing,
    canStart,
    saleBy,
    begin,
    onAskedByTill(amount) {
      setAskedByTill(amount)
      memory.keep({ askedByTill: amount })
    },
  })

  function completeByReceived(main: TillPayment) {
    const paidBy = { method: methodOf(main.provider), cashAmount: '', phoneNumber: '' }
    const details = buildPaymentDetails(paidBy, confirmationOf(main), figures)
    void completePaymentAndSale({ cart, customerId, details })
  }

  function pickPayment(picked: TillPayment) {
    // The wait was for the whole sum; the customer is to be asked for the rest.
    const isRestMissing = picked.amount < till.missing && stage.step === 'till'
    till.pick(picked, isRestMissing ? () => payment.cancel() : undefined)
  }

  function release(unused: TillPayment) {
    till.release(unused)
    // It has ended the wait, and the customer's own money would go to another till that waits for the same amount.
    if (stage.step === 'till' && unused.id === stage.pendingId) payment.cancel()
  }

  function handleComplete() {
    if (isCompleteDisabled) return
    if (paidSale) return void completePaymentAndSale(paidSale)
    if (isReceived && till.main) return completeByReceived(till.main)
    if (isDirectMethod(method)) takePayment[method]()
  }

  return {
    ...till,
    pickPayment,
    release,
    isReceived,
    c2bWaiting,
    askedByTill,
    /** What the customer is to pay to the store's M-Pesa number, which takes Kenyan shillings. */
    shillings: stage.step === 'till' ? stage.shillings : null,
    selectedPayment: method,
    setSelectedPayment(next: string) {
      setChosenMethod(next)
      memory.keep({ method: next })
      setPhoneNumber('')
    },
    /** What the customer is to pay, or was asked for; null until it is known. */
    due: hasTotal ? total : null,
    /** Offers and gift card leave nothing to pay. */
    isCovered,
    phoneNumber,
    setPhoneNumber,
    cashAmount: cashText,
    // A scan that went into the field puts the total back at one stroke, and it has to follow the sale as before.
    setCashAmount: (text: string) =>
      setTypedCash(text === proposedCash && !(cashText && text.startsWith(cashText)) ? null : text),
    /** No amount was typed: it is the total. */
    isCashExact: typedCash === null,
    change: cashChange(cashAmount, total),
    isPrinting: payment.isPrinting,
    isProcessingPayment: isWaiting,
    /** While a payment is in progress or complete, cart and offers are locked. */
    isFixed: stage.step !== 'open' || isReceived || payment.isPrinting,
    /** It is the customer's turn. */
    isAwaited: stage.step === 'awaited' || stage.step === 'till',
    paid: paidSale,
    refund: payment.refund,
    heldNote: payment.heldNote,
    usesOwnButton,
    qrUrl: (stage.step === 'awaited' && stage.payment.asked.url) || '',
    qrWaiting: isWaiting,
    /** Nobody can say whether the customer has paid what was last waited for. */
    isSilent: payment.isSilent,
    canStart,
    startQrPayment,
    cancelQrPayment: () => payment.cancel(),
    leavePayment: () => payment.cancel({ leaves: true }),
    startC2BFlow,
    isCompleteDisabled,
    handleComplete,
  }
}
