import { getNamesPricedOnline } from '@/services/products/online-products'
import type { VariantChanges, VariantFields } from '@/services/products/product-records'
import { toast } from '@/ui/toast'

interface SavedProduct {
  productId: string
  variants: readonly (VariantFields | VariantChanges)[]
}

const MOST_NAMES = 3

/** After a save of new prices: a product's own online price doesn't follow them. The preview of an import says so too. */
export async function tellOfKeptOnlinePrices(
  products: readonly SavedProduct[],
  storeId: string,
): Promise<void> {
  const repricedIds = products.flatMap(({ productId, variants }) =>
    variants.some((one) => 'id' in one && one.price !== undefined) ? productId : [],
  )
  const names = await getNamesPricedOnline(repricedIds, storeId).catch(() => [])
  if (names.length === 0) return
  const shownNames = names.slice(0, MOST_NAMES).join(', ') + (names.length > MOST_NAMES ? '…' : '')
  toast({
    variant: 'warning',
    title: 'Some online prices stay as they are',
    description: `${shownNames}. Online they have a price of their own, which you change under E-commerce.`,
  })
}
