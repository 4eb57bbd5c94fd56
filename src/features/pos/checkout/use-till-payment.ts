import { useEffect, useRef, useState } from 'react'
import { useStoreQuery } from '@/foundation/use-store-query'
import {
  createPendingC2bPayment,
  getRecentConfirmedC2bPayments,
  watchPendingC2bPayment,
} from '@/services/checkout/mpesa'
import type { PendingC2bPayment } from '@/services/checkout/tenders'

/** Should the message of a confirmation get lost, the list of payments has it soon after. */
const LOOK_AGAIN_MS = 5000

/** A payment that the customer makes to the store's own number, from their phone and in their time. */
export function useTillPayment() {
  const [awaited, setAwaited] = useState<PendingC2bPayment | null>(null)
  const [received, setReceived] = useState<PendingC2bPayment | null>(null)
  const release = useRef<(() => void) | null>(null)

  const { data: c2bUnlinked = [] } = useStoreQuery(['unlinked-payments'], getRecentConfirmedC2bPayments, {
    enabled: awaited !== null && received === null,
    refetchInterval: LOOK_AGAIN_MS,
    staleTime: 0,
  })
  const c2bConfirmed = received ?? c2bUnlinked.find(({ id }) => id === awaited?.id) ?? null

  function stopWatching() {
    release.current?.()
    release.current = null
  }
  useEffect(() => () => release.current?.(), [])

  return {
    awaitedId: awaited?.id ?? null,
    c2bConfirmed,
    c2bWaiting: awaited !== null && c2bConfirmed === null,
    c2bUnlinked,

    async start(storeId: string, amount: number, phone: string, timeoutMinutes: number | null | undefined) {
      const pending = await createPendingC2bPayment(storeId, amount, phone, timeoutMinutes ?? 10)
      stopWatching()
      setReceived(null)
      setAwaited(pending)
      release.current = watchPendingC2bPayment(pending.id, (payment) => {
        if (payment.status === 'confirmed') setReceived(payment)
      })
    },

    applyUnlinkedC2BPayment(payment: PendingC2bPayment) {
      stopWatching()
      setReceived(payment)
    },

    stop() {
      stopWatching()
      setAwaited(null)
      setReceived(null)
    },
  }
}
