/*
 * Warns that some online products have no positive price, and tells how many. It renders nothing
 * while the count loads, when loading fails or when the count is 0, so a page can place it without
 * a check of its own.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatCount } from '@/foundation/text/plural'
import { getZeroPricedOnlineProducts } from '@/services/products/online-products'
import { Notice } from '@/ui/notice'

interface ZeroPricedProductsNoticeProps {
  storeId: string
  /** What the products are left out of. */
  context?: string
}

export function ZeroPricedProductsNotice({ storeId, context = 'publishing' }: ZeroPricedProductsNoticeProps) {
  // With `gcTime` 0 the result is dropped on unmount, so coming back after fixing prices counts
  // anew.
  const count = useQuery({
    queryKey: [storeId, 'zero-priced-notice'],
    queryFn: () => getZeroPricedOnlineProducts(storeId),
    gcTime: 0,
  }).data?.length
  // Without this permission the warning still shows, but not the link.
  const mayChange = usePermissions().mayDo('change_products')
  if (!count) return null
  return (
    <Notice
      tone="warning"
      title={`${formatCount(count, 'product has', 'products have')} a $0 or negative price`}
    >
      They'll be excluded from {context} until you set a price greater than 0.{' '}
      {mayChange && (
        <Link to="/inventory?fix=pricing" className="font-medium underline">
          Fix pricing in Inventory
        </Link>
      )}
    </Notice>
  )
}
