import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { AskedPayment } from '@/services/checkout/payment-links'
import { type Confirmation, type PaymentMethodOption, withPayment } from '@/services/checkout/tenders'
import { stopPaymentWait } from '@/services/checkout/till-payments'
import { usePassingNotices } from '@/ui/use-notify'
import { isSoldCart, type OpenPayment, type TenderedSale, useSaleMemory } from '../cart-memory'
import { askAfter, type PaymentEnd, watchPayment } from './payment-watch'
import { useOfferHolds } from './use-offer-holds'
import { SOLD_IN_ANOTHER_TAB } from './use-sale-completion'

type Stage =
  | { step: 'open' }
  /** A link is being prepared, a push sent, or an earlier payment looked after. */
  | { step: 'asking' }
  | { step: 'awaited'; payment: OpenPayment }
  /** The customer is to pay to the store's own number. */
  | { step: 'till'; pendingId: string; shillings: number | null }
  /** Only the commit is missing; nothing charges the customer again. */
  | { step: 'paid'; sale: TenderedSale }

const OPEN: Stage = { step: 'open' }

const confirmed = (sale: TenderedSale, confirmation: Confirmation): TenderedSale => ({
  ...sale,
  details: withPayment(sale.details, confirmation),
})

/** Payments that the cashier no longer waits for, and the customer may still make. */
function abandonedPayments(memory: ReturnType<typeof useSaleMemory>) {
  const givenUp = () => memory.recall().givenUp ?? []
  const giveUp = (payment: OpenPayment) => memory.keep({ givenUp: [...givenUp(), payment] })

  /** Outlives a reload, and a look at the cart. */
  function keepHeldNote(id: string, outcome: PaymentEnd) {
    const heldNote = outcome.state === 'refused' && outcome.isHeld ? outcome.message : undefined
    memory.keep({
      givenUp: givenUp().map((payment) => (payment.asked.id === id ? { ...payment, heldNote } : payment)),
    })
  }

  /** The newest, which is this customer's if one is. They may have made it before the cart was changed. */
  const findHeld = () => givenUp().findLast(({ heldNote }) => heldNote)

  /** The first that was paid anyway. Cash doesn't wait for a word on earlier carts. */
  async function findEarlier(store: string, isCash: boolean) {
    const payments = givenUp().filter(({ isFromEarlierCart }) => !isCash || !isFromEarlierCart)
    const outcomes = await Promise.all(payments.map((payment) => askAfter(store, payment, false)))
    const [paid] = payments.flatMap((payment, at) => {
      const outcome = outcomes[at]
      return outcome?.state === 'paid' ? [{ ...payment, sale: confirmed(payment.sale, outcome) }] : []
    })
    if (paid) return paid
    for (const [at, { asked }] of payments.entries()) {
      const outcome = outcomes[at]
      if (outcome && outcome.state !== 'pending') keepHeldNote(asked.id, outcome)
    }
    return undefined
  }

  return { givenUp, giveUp, keepHeldNote, findHeld, findEarlier }
}

interface PaymentInput {
  checkoutKey: string
  methods: PaymentMethodOption[]
  /** Commits the sale and leaves the checkout; rejects when it failed. */
  onComplete: (sale: TenderedSale) => Promise<void>
}

/** The payment of one sale, from the request to the commit. Every requested payment is tracked to its end. */
export function usePayment({ checkoutKey, methods, onComplete }: PaymentInput) {
  const { storeId } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const { notifyError, notifyInfo, notifyWarning } = usePassingNotices()
  const memory = useSaleMemory()
  const { givenUp, giveUp, keepHeldNote, findHeld, findEarlier } = abandonedPayments(memory)
  const holds = useOfferHolds(checkoutKey)
  const [stage, setStage] = useState((): Stage => {
    const { paid, awaited: awaitedPayment } = memory.recall()
    if (paid) return { step: 'paid', sale: paid }
    return awaitedPayment ? { step: 'awaited', payment: awaitedPayment } : OPEN
  })
  /** What the cashier is to use or refund, and the method under which it is offered. */
  const [refund, setRefund] = useState<{ title: string; method: string } | null>(null)
  /** What the cashier is to do about money for this sale that a provider holds. */
  const [heldNote, setHeldNote] = useState(findHeldNote)
  const [isPrinting, setIsPrinting] = useState(false)
  const [isSilent, setIsSilent] = useState(false)
  const isCommitting = useRef(false)
  /** Incremented to discard responses in flight. */
  const attempt = useRef(0)
  useEffect(
    () => () => {
      attempt.current += 1
    },
    [],
  )
  const awaitedPayment = stage.step === 'awaited' ? stage.payment : null

  function findHeldNote() {
    const { heldNote, isFromEarlierCart, sale } = findHeld() ?? {}
    if (!sale || !isFromEarlierCart) return heldNote
    return `${formatPrice(sale.details.total)} for an earlier cart, maybe another customer's: ${heldNote}`
  }

  function enter(next: Stage) {
    setStage(next)
    if (next.step === 'open') holds.release()
    memory.keep({
      awaited: next.step === 'awaited' ? next.payment : undefined,
      paid: next.step === 'paid' ? next.sale : undefined,
    })
  }

  function cancel({ leaves = false } = {}) {
    attempt.current += 1
    if (awaitedPayment) giveUp(awaitedPayment)
    if (storeId && (leaves || stage.step !== 'open')) {
      void stopPaymentWait(storeId, checkoutKey, { asked: awaitedPayment?.asked, leaves })
    }
    enter(OPEN)
  }

  async function completePaymentAndSale(sale: TenderedSale) {
    if (isCommitting.current) return
    isCommitting.current = true
    setIsPrinting(true)
    const own = attempt.current
    const isCash = sale.details.provider === 'cash'
    // After a reload the figures on the screen may lack the offers of a sale that is sent again.
    enter(isCash && stage.step !== 'paid' ? OPEN : { step: 'paid', sale })
    // Until the answer is in, Back leads here again: goods that may be sold mustn't get into the next cart.
    memory.keep({ paid: sale })
    try {
      await onComplete(sale)
    } catch (error) {
      console.error('completePaymentAndSale: commit failed', error)
      // A refused cash sale can be changed. One without an answer may be recorded, and is only sent again.
      if (isCash && attempt.current === own)
        enter(normalizeBackendError(error).code ? OPEN : { step: 'paid', sale })
      isCommitting.current = false
      setIsPrinting(false)
    }
  }

  const onEnd = useEffectEvent(({ asked, sale }: OpenPayment, end: PaymentEnd) => {
    if (end.state === 'paid') {
      // The customer paid an earlier page, so this one is closed.
      if (storeId && end.reference !== asked.id) void stopPaymentWait(storeId, checkoutKey, { asked })
      return void completePaymentAndSale(confirmed(sale, end))
    }
    cancel()
    keepHeldNote(asked.id, end)
    setHeldNote(findHeldNote())
    // The payment details say what is missing.
    if (end.state === 'short') return
    if (end.state === 'refused') {
      if (end.isHeld) return
      if (asked.method === 'mpesa') notifyError('Payment not completed', end.message)
      else notifyError(end.message)
    } else if (asked.method === 'mpesa') {
      notifyWarning('No confirmation received. The sale was not completed — check M-Pesa before retrying.')
    } else notifyError('Payment timed out. Please try again.')
  })
  const earlierOf = useEffectEvent(() =>
    givenUp().filter(({ sale }) => sale.details.checkoutKey === checkoutKey),
  )
  useEffect(() => {
    if (!awaitedPayment || !storeId) return
    setIsSilent(false)
    return watchPayment(
      storeId,
      awaitedPayment,
      earlierOf(),
      (end) => onEnd(awaitedPayment, end),
      setIsSilent,
    )
  }, [awaitedPayment, storeId])

  /** It buys the cart that it was asked for, and no other. */
  async function settleEarlier({ asked: { id }, sale, isFromEarlierCart }: OpenPayment) {
    const { method, total, reference } = sale.details
    const name = methods.find((one) => one.id === method)?.name ?? method
    memory.keep({ givenUp: givenUp().filter(({ asked }) => asked.id !== id) })
    setHeldNote(findHeldNote())
    if (sale.details.checkoutKey === checkoutKey) {
      notifyInfo(`The customer has already paid by ${name}`, 'The sale is completed with that payment.')
      return completePaymentAndSale(sale)
    }
    enter(OPEN)
    const payment = `has paid ${formatPrice(total)} by ${name} (${reference})`
    const title = isFromEarlierCart
      ? `A customer ${payment} for an earlier cart.`
      : `The customer ${payment} before the cart was changed.`
    setRefund({ title, method: name })
  }

  /**
   * Advances the payment unless it is complete; `ask` returns the next stage. The offers of `awaiting`, a sale
   * whose payment takes a while to arrive, are reserved first. With `asked` the wait outlives a reload before `ask` is done.
   */
  async function begin(
    awaiting: TenderedSale | null,
    ask: (storeId: string) => Promise<Stage>,
    failure: string,
    { unknown = 'unknown error', asked }: { unknown?: string; asked?: AskedPayment } = {},
  ) {
    if (!storeId || stage.step !== 'open') return
    const own = ++attempt.current
    const isOver = () => attempt.current !== own
    setStage({ step: 'asking' })
    try {
      // Its commit would be refused, after the customer has paid.
      if (awaiting && isSoldCart(checkoutKey)) throw new Error(SOLD_IN_ANOTHER_TAB)
      const earlier = await findEarlier(storeId, !awaiting)
      if (isOver()) return
      if (earlier) return await settleEarlier(earlier)
      const note = findHeldNote()
      setHeldNote(note)
      // Whoever takes cash all the same, or another customer's payment, has read it.
      const mayGoOn = heldNote && (!awaiting || findHeld()?.isFromEarlierCart)
      if (note && !mayGoOn) throw new Error(note)
      if (awaiting) await holds.hold(awaiting)
      if (isOver()) return
      if (awaiting && asked) memory.keep({ awaited: { asked, sale: awaiting } })
      const next = await ask(storeId)
      if (isOver()) {
        if (next.step === 'awaited') giveUp(next.payment)
        // Unless the cashier has begun another wait since.
        if (attempt.current === own + 1) {
          void stopPaymentWait(storeId, checkoutKey, {
            asked: next.step === 'awaited' ? next.payment.asked : undefined,
          })
        }
      } else if (next.step === 'paid') await completePaymentAndSale(next.sale)
      else enter(next)
    } catch (error) {
      if (isOver()) return
      enter(OPEN)
      notifyError(failure, getEdgeErrorMessage(error, unknown))
    }
  }

  return { stage, refund, heldNote, isPrinting, isSilent, begin, cancel, completePaymentAndSale }
}
