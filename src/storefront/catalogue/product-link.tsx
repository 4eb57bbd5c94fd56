import { useQueryClient } from '@tanstack/react-query'
import { Link, type LinkProps } from 'react-router'
import { type MarketplaceProductViewRow, productPath } from './product-row'
import { productQuery, variantsQuery } from './product-service'

type ProductLinkProps = Omit<LinkProps, 'to'> & { product: MarketplaceProductViewRow }

/** Hands its row to the product page, which shows it at once and reads it again meanwhile. */
export function ProductLink({ product, onClick, onPointerDown, ...rest }: ProductLinkProps) {
  const queryClient = useQueryClient()
  return (
    <Link
      {...rest}
      to={productPath(product)}
      onPointerDown={(event) => {
        // Ahead of the click, so that the page finds its variants there.
        void queryClient.prefetchQuery(variantsQuery(product.product_id))
        onPointerDown?.(event)
      }}
      onClick={(event) => {
        queryClient.setQueryData(productQuery(product.product_slug).queryKey, product, { updatedAt: 0 })
        onClick?.(event)
      }}
    />
  )
}
