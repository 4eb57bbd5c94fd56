/*
 * Shows a single order to whoever holds its token, which is read from the hash of the URL. The
 * token drives the query and is also passed to OrderParts, so no session is read here. A missing
 * token or one the backend rejects replaces the whole page with a notice, while other failures
 * stay with QueryState. Writing a review isn't possible here: the link for a delivered order leads
 * to the account page with the order number in its query.
 */
import { useQuery } from '@tanstack/react-query'
import { PackageX } from 'lucide-react'
import { Link, useLocation } from 'react-router'
import { EdgeFunctionError } from '@/foundation/backend/edge-functions'
import { QueryState } from '@/shared/lists/query-state'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { NothingFound } from '../../frame/nothing-found'
import { PageLoading } from '../../frame/page-loading'
import { PAGE_TITLE } from '../../frame/shop-styles'
import { useShopTitle } from '../../frame/use-shop-title'
import { linkedOrderQuery } from './order-history-service'
import { OrderFacts, OrderParts, OrderSection, REVIEWED } from './order-parts'

/** Where the link in a mail about an order leads. Whoever has the link needs no account, but can only look and ask for a return. */
export default function ShopOrderPage() {
  // `#abc` gives `abc`, and a URL without a hash gives an empty token. Browsers leave the hash out
  // of the page request.
  const token = useLocation().hash.slice(1)
  // Without a token no request is made. The query would then stay pending, which is why `isWrong`
  // tests the token itself first.
  const query = useQuery({ ...linkedOrderQuery(token), enabled: token !== '' })
  // Only the code `invalid_token` means a bad link. A lost connection, for example, must not tell
  // the shopper that the link is wrong.
  const isWrong = !token || (query.error instanceof EdgeFunctionError && query.error.code === 'invalid_token')
  useShopTitle('Your Order')
  return (
    <div className="mx-auto w-full max-w-2xl px-4 pt-6 pb-16 sm:pt-10">
      <h1 className={cn(PAGE_TITLE, 'mb-6', isWrong && 'sr-only')}>Your Order</h1>
      {isWrong ? (
        <NothingFound
          icon={<PackageX />}
          title="This link doesn't lead to an order"
          description="Open it from the email once more, or sign in to see your orders."
          link={{ label: 'See Your Orders', to: '/account?tab=orders' }}
        />
      ) : (
        <QueryState
          query={query}
          loading={<PageLoading label="Loading your order" />}
          errorTitle="Failed to load your order"
        >
          {(order) => (
            <div className="flex flex-col gap-7">
              <p className="-mt-4 text-ink-soft">#{order.orderNumber}</p>
              <OrderFacts order={order} />
              <OrderParts order={order} token={token} />
              {order.status === 'delivered' && (
                <OrderSection title="Rate Your Experience">
                  {order.isReviewed ? (
                    <p>{REVIEWED}</p>
                  ) : (
                    <Link
                      to={`/account?${new URLSearchParams({ tab: 'orders', order: order.orderNumber, review: 'true' })}`}
                      className={buttonStyles({ variant: 'primary' })}
                    >
                      Write a Review
                    </Link>
                  )}
                </OrderSection>
              )}
            </div>
          )}
        </QueryState>
      )}
    </div>
  )
}
