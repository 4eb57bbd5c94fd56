/*
 * Warns when sameGoodsQuery names other orders for the same goods. It renders nothing while that
 * is loading or after it failed, so a missing notice doesn't prove there is no overlap.
 */
import { useQuery } from '@tanstack/react-query'
import { type OnlineOrder, sameGoodsQuery } from '@/services/online-orders/online-orders-service'
import { Notice } from '@/ui/notice'

/** Keeps a store from sending goods twice that were paid once. */
export function SameGoodsNotice({ order }: { order: OnlineOrder }) {
  const { data: others = [] } = useQuery(sameGoodsQuery(order))
  if (others.length === 0) return null
  return (
    <Notice tone="warning" title="Does the customer want these goods twice?">
      {`Some are also in ${others.join(', ')}, and not all of it is paid. Ask before you send both.`}
    </Notice>
  )
}
