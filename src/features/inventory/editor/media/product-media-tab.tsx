/*
 * Puts a hint in place of the gallery until there is a product id, since media is stored against a
 * saved product.
 */
import { ImageIcon } from 'lucide-react'
import { EmptyState } from '@/ui/empty-state'
import { ProductMediaManager, type ProductMediaManagerProps } from './product-media-manager'

/** The gallery, which is available once the product has been saved. */
export function ProductMediaTab(props: ProductMediaManagerProps) {
  // Only `productId` counts: a `variantId` alone still shows the hint. All props pass through
  // unchanged.
  if (props.productId) return <ProductMediaManager {...props} />
  return (
    <EmptyState
      icon={<ImageIcon />}
      title="Save the product first"
      description={
        <>
          <p>
            Complete the Details tab and save the product to unlock the full media gallery — upload multiple
            images, videos, reorder, and set a primary thumbnail.
          </p>
          <p className="mt-2">
            You can add a primary image right now using the <b>Product Image</b> field in the Details tab.
          </p>
        </>
      }
    />
  )
}
