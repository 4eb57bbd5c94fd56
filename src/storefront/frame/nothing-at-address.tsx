import { SearchX } from 'lucide-react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { useShopTitle } from './use-shop-title'

export function NothingAtAddress() {
  useShopTitle('Page Not Found')
  return (
    <>
      <h1 className="sr-only">Page Not Found</h1>
      <EmptyState
        className="py-24"
        icon={<SearchX />}
        title="There is nothing at this address"
        description="Search above, or look through everything we sell."
        action={
          <Link to="/products" className={buttonStyles({ variant: 'primary' })}>
            View All Products
          </Link>
        }
      />
    </>
  )
}
