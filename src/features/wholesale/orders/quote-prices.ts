import type { OrderLine } from '@/services/wholesale/orders-service'
import { resolveWholesalePrice } from '@/services/wholesale/prices-service'
import { moneyText } from '@/ui/money-text'

/**
 * What the buyer pays for each line, or for those at some places: '' for the others, and where no list has it. Repeats of a
 * variant count together towards its tiers.
 */
export const buyerPrices = (storeId: string, accountId: string, lines: OrderLine[], places?: number[]) =>
  Promise.all(
    lines.map(async ({ variant_id: variantId }, place) => {
      if (!accountId || !variantId || places?.includes(place) === false) return ''
      const quantity = lines
        .filter((line) => line.variant_id === variantId)
        .reduce((sum, line) => sum + line.quantity, 0)
      const price = await resolveWholesalePrice(storeId, { variantId, quantity, accountId })
      return price?.unit_price == null ? '' : moneyText(price.unit_price, 2)
    }),
  )
