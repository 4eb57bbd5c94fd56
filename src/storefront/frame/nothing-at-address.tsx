/*
 * Tells the shopper that an address leads nowhere and offers all products instead. The visible
 * text comes from NothingFound; the h1 is for screen readers.
 */
import { SearchX } from 'lucide-react'
import { NothingFound } from './nothing-found'
import { useShopTitle } from './use-shop-title'

export function NothingAtAddress() {
  useShopTitle('Page Not Found')
  return (
    <>
      <h1 className="sr-only">Page Not Found</h1>
      <NothingFound
        icon={<SearchX />}
        title="There is nothing at this address"
        description="Search above, or look through everything we sell."
        link={{ label: 'View All Products', to: '/products' }}
      />
    </>
  )
}
