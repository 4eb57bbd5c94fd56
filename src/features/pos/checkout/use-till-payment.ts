import { useEffect, useState } from 'react'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getRecentConfirmedC2bPayments, watchPendingC2bPayment } from '@/services/checkout/mpesa'
import type { PendingC2bPayment } from '@/services/checkout/tenders'

/** Fallback for a lost confirmation event: the payment shows up in the list soon after. */
const LOOK_AGAIN_MS = 5000

/** The wait for a payment that the customer makes to the store's own number, from their phone and in their time. */
export function useTillPayment(pendingId: string | null) {
  const [found, setFound] = useState<{ pendingId: string | null; payment: PendingC2bPayment } | null>(null)
  const received = found?.pendingId === pendingId ? found.payment : null
  const isOpen = pendingId !== null && received === null

  const { data: c2bUnlinked = [] } = useStoreQuery(
    ['unlinked-payments', pendingId],
    getRecentConfirmedC2bPayments,
    {
      enabled: isOpen,
      refetchInterval: LOOK_AGAIN_MS,
    },
  )
  useEffect(() => {
    if (!isOpen) return
    return watchPendingC2bPayment(pendingId, (payment) => {
      if (payment.status === 'confirmed') setFound({ pendingId, payment })
    })
  }, [isOpen, pendingId])

  const c2bConfirmed = received ?? c2bUnlinked.find(({ id }) => id === pendingId) ?? null
  return {
    c2bConfirmed,
    c2bWaiting: pendingId !== null && c2bConfirmed === null,
    c2bUnlinked,
    applyUnlinkedC2BPayment: (payment: PendingC2bPayment) => setFound({ pendingId, payment }),
  }
}
