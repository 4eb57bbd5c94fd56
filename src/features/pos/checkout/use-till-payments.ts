import { useEffect, useEffectEvent, useState } from 'react'
import { roundToCents } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { watchPendingC2bPayment } from '@/services/checkout/mpesa'
import {
  getTillPayments,
  mainPayment,
  pickPayment,
  receivedOf,
  sumOf,
  type TillPayment,
} from '@/services/checkout/till-payments'
import { type KeptSale, useSaleMemory } from '../cart-memory'

/**
 * The payments that came before the cart was changed and still count. Once none of the goods is left that they came for, the
 * cart is another customer's.
 */
export const paidEarlier = ({ cart, received }: KeptSale): string[] =>
  received && cart.some(({ variant_id }) => received.variantIds.includes(variant_id)) ? received.ids : []

const LOOK_AGAIN_MS = 5000
const NONE: TillPayment[] = []

interface Wait {
  checkoutKey: string
  /** What the sale comes to. */
  total: number
  /** The wait for a payment to the store's own number, whose end is announced. */
  pendingId: string | null
  enabled: boolean
}

/** The money that has come for this checkout, and the payments without a sale that the cashier may pick for it. */
export function useTillPayments({ checkoutKey, total, pendingId, enabled }: Wait) {
  const memory = useSaleMemory()
  const { currency } = useCurrency()
  /** What this customer had paid before the page was opened, maybe for the cart as it was then. It still counts. */
  const [earlierIds, setEarlierIds] = useState(() => paidEarlier(memory.recall()))
  const {
    data = NONE,
    dataUpdatedAt,
    isLoading,
    refetch,
  } = useStoreQuery(['till-payments', checkoutKey], (storeId) => getTillPayments(storeId, checkoutKey), {
    enabled,
    staleTime: 0,
    refetchInterval: LOOK_AGAIN_MS,
  })
  useEffect(() => {
    return pendingId ? watchPendingC2bPayment(pendingId, () => void refetch()) : undefined
  }, [pendingId, refetch])
  const picking = useStoreMutation({
    mutationFn: pickPayment,
    invalidates: [['till-payments']],
    errorToast: 'The payment could not be used',
  })

  const received = receivedOf(data)
  const isLeftBehind = ({ id, is_own }: TillPayment) => !is_own && earlierIds.includes(id)
  const remember = (ids: string[]) =>
    memory.keep({
      received: { ids, variantIds: memory.recall().cart.map(({ variant_id }) => variant_id) },
    })
  /** Takes along what came before the cart was changed, which has freed it, and again if that request was lost. */
  const follow = useEffectEvent((payments: TillPayment[]) => {
    const ownIds = receivedOf(payments).map(({ id }) => id)
    const otherIds = earlierIds.filter((id) => !ownIds.includes(id))
    // A failed request brings a new look at once: the one after that is soon enough.
    const isDue = Date.now() - picking.submittedAt >= LOOK_AGAIN_MS
    for (const { id } of isDue ? payments.filter(isLeftBehind) : []) {
      picking.mutate({ paymentId: id, checkoutKey })
    }
    setEarlierIds(otherIds)
    remember([...ownIds, ...otherIds])
  })
  useEffect(() => {
    if (dataUpdatedAt && data !== NONE) follow(data)
  }, [data, dataUpdatedAt])

  const sum = sumOf(received)
  const rest = roundToCents(total - sum)
  // Who owes cents pays them with a shilling, or not at all: a second payment for them alone helps nobody.
  const missing = currency.code === 'KES' && sum > 0 && rest > 0 && rest < 1 ? 0 : rest
  // M-Pesa takes whole shillings.
  const isFitting = ({ amount }: TillPayment) =>
    [missing, Math.ceil(missing), Math.floor(missing)].includes(amount)
  return {
    received,
    /** The payment that the sale will name. */
    main: mainPayment(received),
    /** Above 0 while something is missing, below 0 if the customer paid too much. */
    missing,
    offered: data
      .filter((payment) => !payment.is_own)
      .toSorted((one, other) => Number(isFitting(other)) - Number(isFitting(one))),
    isPicking: picking.isPending,
    /** Something may have been received that isn't listed yet. */
    isUnsure: picking.isPending || data.some(isLeftBehind) || (isLoading && earlierIds.length > 0),
    pick: ({ id }: TillPayment, onSuccess?: () => void) =>
      picking.mutate({ paymentId: id, checkoutKey }, { onSuccess }),
    release({ id }: TillPayment) {
      // The cashier may leave before the answer comes.
      remember(received.flatMap((payment) => (payment.id === id ? [] : payment.id)))
      picking.mutate({ paymentId: id, checkoutKey, putsBack: true })
    },
  }
}
