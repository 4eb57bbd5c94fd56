import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { holdOffers, releaseOffers } from '@/services/checkout/offer-holds'
import { heldSale, type TenderedSale, useSaleMemory } from '../cart-memory'

const drawsOnFunds = (sale?: TenderedSale) =>
  sale !== undefined && sale.details.giftCardDiscount + sale.details.campaignDiscount > 0

/** Keeps other tills from spending a sale's gift card and campaign budgets while its customer pays the rest. */
export function useOfferHolds(checkoutKey: string) {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  const memory = useSaleMemory()
  const isHeld = useRef(drawsOnFunds(heldSale(memory.recall())))
  /** Requests go out one after another, so that a late release can't undo the next hold. */
  const queue = useRef(Promise.resolve())

  async function hold(sale: TenderedSale) {
    if (!storeId || !drawsOnFunds(sale)) return
    isHeld.current = true
    const request = queue.current.then(() => holdOffers(storeId, sale.cart, sale.details))
    // After a refusal the cart is priced again, with what is left.
    queue.current = request.catch(
      () => void queryClient.invalidateQueries({ queryKey: [storeId, 'checkout', 'totals'] }),
    )
    await request
  }

  function release() {
    if (!storeId || !isHeld.current) return
    isHeld.current = false
    queue.current = queue.current.then(() => releaseOffers(storeId, checkoutKey))
  }

  const onLeave = useEffectEvent(() => {
    if (!heldSale(memory.recall())) release()
  })
  useEffect(() => () => onLeave(), [])

  return { hold, release }
}
