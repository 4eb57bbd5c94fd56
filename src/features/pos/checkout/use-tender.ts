import { useEffect, useRef, useState } from 'react'
import { getEdgeErrorMessage } from '@/foundation/edge-functions'
import type { CurrencyDescriptor } from '@/foundation/money'
import { checkMpesaPush, MPESA_PUSH_PATIENCE_MS, sendMpesaPush } from '@/services/checkout/mpesa'
import {
  openPaymentLink,
  PAYMENT_POLL_MS,
  PAYMENT_TIMED_OUT,
  type PaymentOutcome,
  paymentEmail,
} from '@/services/checkout/payment-links'
import {
  buildPaymentDetails,
  type Confirmation,
  cashChange,
  isTenderReady,
  type PaymentMethodOption,
  type SaleFigures,
} from '@/services/checkout/tenders'
import type { PaymentSettings } from '@/services/store-settings-service'
import { moneyText, parseMoney } from '@/ui/money-text'
import { useNotify } from '@/ui/use-notify'
import type { PaidTender } from '../cart-memory'
import { watchPayment } from './payment-watch'
import { useTillPayment } from './use-till-payment'

const CENTS = 2

type Stage =
  | { step: 'open' }
  /** A link is being prepared, or a push sent. */
  | { step: 'asking' }
  | { step: 'awaited'; url: string | null }
  /** Only the commit is missing; nothing charges the customer again. */
  | { step: 'paid'; tender: PaidTender }

interface TenderInput {
  storeId: string | null
  figures: SaleFigures
  /** The figures are those of the present choice. */
  isCurrent: boolean
  methods: PaymentMethodOption[]
  paymentSettings: PaymentSettings | null
  /** The method is paid by a link that the customer opens. */
  isLinkMethod: (method: string) => boolean
  currency: CurrencyDescriptor
  customerId: string
  /** The chosen customer's own address. */
  customerEmail: string | null | undefined
  typedEmail: string
  /** Money that came in before the page was loaded anew. */
  paidBefore: PaidTender | undefined
  onPaid: (tender: PaidTender) => void
  commit: (tender: PaidTender) => Promise<void>
}

/** The one way in which this sale is paid, from the choice of it to the commit. */
export function useTender(input: TenderInput) {
  const { storeId, figures, isCurrent, methods, paymentSettings, customerId } = input
  const { total } = figures.totals
  const { notify, notifyError, notifyInfo } = useNotify()
  const [chosenMethod, setChosenMethod] = useState<string | null>(null)
  const [phoneNumber, setPhoneNumber] = useState('')
  const [typedCash, setTypedCash] = useState<string | null>(null)
  const [stage, setStage] = useState<Stage>(
    input.paidBefore ? { step: 'paid', tender: input.paidBefore } : { step: 'open' },
  )
  const [isPrinting, setIsPrinting] = useState(false)
  const isCommitting = useRef(false)
  const till = useTillPayment()

  /** Ends the wait for the present payment; an answer under way no longer counts. */
  const stopWaiting = useRef<(() => void) | null>(null)
  useEffect(() => () => stopWaiting.current?.(), [])
  /** Payments that were asked for and given up: the customer may have paid one after all. */
  const givenUp = useRef<{ method: string; amount: number; check: () => Promise<PaymentOutcome> }[]>([])

  const usual = paymentSettings?.default_payment_method
  const preferred = methods.find(({ id }) => id === usual) ?? methods[0]
  const selectedPayment = stage.step === 'paid' ? stage.tender.method : (chosenMethod ?? preferred?.id ?? '')
  const cashText = typedCash ?? (isCurrent ? moneyText(total, CENTS) : '')
  const cashAmount = String(parseMoney(cashText, CENTS) ?? '')
  const tender = {
    method: selectedPayment,
    cashAmount,
    phoneNumber,
    confirmedC2b: till.c2bConfirmed,
  }
  const usesOwnButton = input.isLinkMethod(selectedPayment)

  function cancel() {
    stopWaiting.current?.()
    stopWaiting.current = null
    till.stop()
    setStage({ step: 'open' })
  }

  async function commit(paid: PaidTender) {
    if (isCommitting.current) return
    isCommitting.current = true
    setIsPrinting(true)
    try {
      await input.commit(paid)
    } catch (error) {
      console.error('completePaymentAndSale: commit failed', error)
    }
    isCommitting.current = false
    setIsPrinting(false)
  }

  async function completePaymentAndSale(confirmation: Confirmation, method = selectedPayment) {
    const details = buildPaymentDetails({ ...tender, method }, confirmation, figures, till.awaitedId)
    const paid = { method, details, customerId }
    if (confirmation.provider !== 'cash') {
      setStage({ step: 'paid', tender: paid })
      input.onPaid(paid)
    }
    await commit(paid)
  }

  /** Completes the sale with a payment that was given up and has come in all the same. */
  async function completeWithEarlier(): Promise<boolean> {
    for (const { method, amount, check } of givenUp.current) {
      if (amount < total) continue
      const outcome = await check().catch(() => null)
      if (outcome?.state !== 'paid') continue
      const name = methods.find(({ id }) => id === method)?.name ?? method
      notifyInfo(`The customer has already paid by ${name}`, 'The sale is completed with that payment.')
      await completePaymentAndSale(outcome, method)
      return true
    }
    return false
  }

  /** Runs what asks for a payment; `ask` learns by `isOver` that the cashier has given it up meanwhile. */
  async function begin(ask: (isOver: () => boolean) => Promise<void>, failure: string, unknown: string) {
    let over = false
    stopWaiting.current = () => {
      over = true
    }
    setStage({ step: 'asking' })
    try {
      if (await completeWithEarlier()) return
      await ask(() => over)
    } catch (error) {
      if (over) return
      cancel()
      notifyError(failure, getEdgeErrorMessage(error, unknown))
    }
  }

  interface Waiting {
    check: () => Promise<PaymentOutcome>
    patience: number | null
    onRefused: (message: string) => void
    onTimedOut: () => void
  }
  function wait({ check, patience, onRefused, onTimedOut }: Waiting) {
    // An approved PayPal order is no money yet: asking after it would take it.
    if (selectedPayment !== 'paypal') givenUp.current.push({ method: selectedPayment, amount: total, check })
    stopWaiting.current = watchPayment({ check, patience }, (outcome) => {
      if (outcome.state === 'paid') return void completePaymentAndSale(outcome)
      cancel()
      if (outcome.state === 'refused') onRefused(outcome.message)
      else onTimedOut()
    })
  }

  async function startQrPayment() {
    if (!storeId || !isCurrent || total <= 0 || stage.step !== 'open') return
    await begin(
      async (isOver) => {
        const link = await openPaymentLink({
          storeId,
          method: selectedPayment,
          amount: total,
          email: paymentEmail(input.customerEmail, input.typedEmail),
          customerId,
          currency: input.currency,
        })
        const outcome = link.url ? null : await link.check()
        if (outcome?.state === 'paid') return completePaymentAndSale(outcome)
        if (isOver()) return
        setStage({ step: 'awaited', url: link.url })
        wait({ ...link, onRefused: notifyError, onTimedOut: () => notifyError(PAYMENT_TIMED_OUT) })
      },
      'Could not start payment',
      'unknown error',
    )
  }

  async function sendPush() {
    if (!storeId) return
    await begin(
      async (isOver) => {
        const push = await sendMpesaPush(storeId, phoneNumber, total)
        const id = push.checkoutRequestID
        if (isOver()) return
        if (push.success === false || !id) {
          cancel()
          return notifyError('STK Push failed', push.message)
        }
        notifyInfo(`STK Push sent to ${phoneNumber}. Waiting for customer confirmation...`)
        setStage({ step: 'awaited', url: null })
        wait({
          check: () => checkMpesaPush(storeId, id),
          patience: MPESA_PUSH_PATIENCE_MS / PAYMENT_POLL_MS,
          onRefused: (message) => notifyError('Payment not completed', message),
          onTimedOut: () =>
            notify(
              'warning',
              'No confirmation received. The sale was not completed — check M-Pesa before retrying.',
            ),
        })
      },
      'Payment failed',
      'Unknown error',
    )
  }

  async function startC2BFlow() {
    if (!storeId || !isCurrent || total <= 0 || stage.step !== 'open') return
    await begin(
      async (isOver) => {
        await till.start(storeId, total, phoneNumber.trim(), paymentSettings?.mpesa_c2b_timeout_minutes)
        if (isOver()) return till.stop()
        setStage({ step: 'awaited', url: null })
      },
      'Could not start M-Pesa payment',
      'unknown error',
    )
  }

  async function handleComplete() {
    if (!storeId || isCompleteDisabled) return
    if (stage.step === 'paid') return commit(stage.tender)
    if (selectedPayment === 'mpesa') return sendPush()
    if (selectedPayment === 'mpesa_c2b') {
      const payment = till.c2bConfirmed
      if (!payment) return notify('warning', 'No confirmed M-Pesa payment yet.')
      return completePaymentAndSale({
        provider: 'mpesa_c2b',
        reference: payment.transaction_id || payment.id,
      })
    }
    if (givenUp.current.length && (await completeWithEarlier())) return
    await completePaymentAndSale({ provider: 'cash', reference: null })
  }

  const isCovered = till.c2bConfirmed === null || till.c2bConfirmed.amount >= total
  const isWaiting = stage.step === 'asking' || (stage.step === 'awaited' && !till.c2bConfirmed)
  const isCompleteDisabled =
    isPrinting ||
    (stage.step !== 'paid' &&
      (isWaiting || !isCurrent || usesOwnButton || !isCovered || !isTenderReady(tender, total)))

  return {
    selectedPayment,
    setSelectedPayment(method: string) {
      setChosenMethod(method)
      setPhoneNumber('')
    },
    phoneNumber,
    setPhoneNumber,
    cashAmount: cashText,
    setCashAmount: setTypedCash,
    /** Nobody has typed the amount: it is the total. */
    isCashExact: typedCash === null,
    change: cashChange(cashAmount, total),
    isPrinting,
    isProcessingPayment: isWaiting,
    /** While a payment is on its way, and once it is there, cart and offers stay as they are. */
    isFixed: stage.step !== 'open' || isPrinting,
    paid: stage.step === 'paid' ? stage.tender : null,
    usesOwnButton,
    qrUrl: (stage.step === 'awaited' && stage.url) || '',
    qrWaiting: isWaiting,
    startQrPayment,
    cancelQrPayment: cancel,
    c2bConfirmed: till.c2bConfirmed,
    c2bWaiting: till.c2bWaiting,
    c2bUnlinked: till.c2bUnlinked,
    startC2BFlow,
    applyUnlinkedC2BPayment: till.applyUnlinkedC2BPayment,
    isCompleteDisabled,
    handleComplete,
  }
}

export type Tender = ReturnType<typeof useTender>
