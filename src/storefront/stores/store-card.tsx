/*
 * Draws one store of the directory as a card that is a single link to the store's page. The
 * picture carries the distance and the verified mark, and the row below has the logo, name,
 * opening state and a short summary. The card loads nothing itself: what it shows comes from the
 * store passed in.
 */
import { BadgeCheck, MapPin } from 'lucide-react'
import { Link } from 'react-router'
import { formatCount } from '@/foundation/text/plural'
import { formatDistance } from '@/services/online-store/coordinates'
import { cn } from '@/ui/cn'
import { ProductImage } from '../catalogue/product-image'
import { PICTURE_TAG } from '../frame/shop-styles'
import { StoreLogo } from './store-logo'
import { type DirectoryStore, storePath } from './store-service'
import { NextOpening, OpenBadge } from './store-status'

/**
 * The distance is tested against null, so a store 0 metres away still gets its tag. The "Visit
 * Store" layer is decoration for the pointer and hidden from screen readers, as the whole card is
 * already the link. In the summary, missing parts are dropped before joining: with no city, the
 * type and the product count have one dot between them and none in front.
 */
export function StoreCard({ store }: { store: DirectoryStore }) {
  return (
    <Link
      to={storePath(store.store_code)}
      className="focus-ring group block min-w-0 rounded-xl motion-safe:animate-rise"
    >
      <div className="relative overflow-hidden rounded-xl">
        <ProductImage src={store.cover_url} alt="" className="aspect-4/3 w-full" />
        <div className="absolute inset-x-3 top-3 flex gap-2">
          {store.distance_meters !== null && (
            <span className={PICTURE_TAG}>{formatDistance(store.distance_meters)} away</span>
          )}
          {store.verified && (
            <span className={cn(PICTURE_TAG, 'ml-auto')}>
              <BadgeCheck aria-hidden="true" className="text-brand-600" /> Verified
            </span>
          )}
        </div>
        <span
          aria-hidden="true"
          className="absolute inset-0 grid place-items-center bg-ink/30 opacity-0 transition-opacity group-hover:opacity-100"
        >
          <span className={cn(PICTURE_TAG, 'px-4 py-2 text-sm')}>Visit Store</span>
        </span>
      </div>
      <div className="mt-3 flex gap-3">
        <StoreLogo store={store} />
        <div className="min-w-0 flex-1">
          <div className="flex items-center justify-between gap-2">
            <h2 className="truncate font-semibold text-base">{store.store_name}</h2>
            <OpenBadge store={store} />
          </div>
          <p className="flex flex-wrap items-center gap-x-1 text-ink-soft capitalize">
            {store.city && <MapPin aria-hidden="true" className="size-3.5" />}
            {[
              store.city,
              store.business_type?.replaceAll('_', ' '),
              formatCount(store.product_count, 'Product'),
            ]
              .filter(Boolean)
              .join(' · ')}
          </p>
          <NextOpening store={store} />
        </div>
      </div>
    </Link>
  )
}
