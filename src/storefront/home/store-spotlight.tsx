/*
 * Presents featured stores as cards beside a panel with two totals of the catalogue. Stores and
 * totals come from separate queries, so either half can fill in while the other is still loading
 * or has failed. Each card links to its store's page and leaves opening times to `OpenBadge` and
 * `NextOpening`.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { ProductImage } from '../catalogue/product-image'
import { catalogueStatsQuery } from '../catalogue/product-service'
import { StoreLogo } from '../stores/store-logo'
import { featuredStoresQuery, storePath } from '../stores/store-service'
import { NextOpening, OpenBadge } from '../stores/store-status'

/**
 * A dash stands for a count that isn't known, which differs from a known zero, shown as '0+'.
 * Digits are grouped in the manner of the browser's locale: 1234 reads '1,234+' in English.
 */
function Figure({ count, label }: { count: number | undefined; label: string }) {
  return (
    <p className="text-surface/70">
      <span className="block font-semibold text-3xl text-surface tabular-nums">
        {count === undefined ? '–' : `${count.toLocaleString()}+`}
      </span>
      {label}
    </p>
  )
}

export function StoreSpotlight() {
  // `isPending` covers the first load alone: four skeletons stand in for the cards and give way to
  // them or, after a failure, to nothing, while the panel on the left stays.
  const { data: stores, isPending } = useQuery(featuredStoresQuery)
  // Until this answers, and if it fails, both figures show the dash.
  const { data: stats } = useQuery(catalogueStatsQuery)
  // A card's picture has an empty `alt` because the store's name below it already names the link.
  // The negative margin draws the logo up over the picture's lower edge. A store with a missing or
  // empty city is labelled 'Online Store'. The `motion-safe` classes apply only where the shopper
  // hasn't asked for reduced motion.
  return (
    <section className="grid items-center gap-8 rounded-xl bg-ink p-5 sm:p-12 lg:grid-cols-2">
      <div className="text-surface">
        <p className="w-fit rounded-full bg-surface/15 px-3 py-1 font-medium text-xs">Spotlight</p>
        <h2 className="mt-4 font-semibold text-3xl tracking-tight sm:text-4xl">The Curator's Choice</h2>
        <p className="mt-3 max-w-md text-base text-surface/70">
          Discover our monthly selection of premium local stores that define quality and craftsmanship.
        </p>
        <div className="my-7 flex gap-10">
          <Figure count={stats?.totalStores} label="Unique Stores" />
          <Figure count={stats?.inStockProducts} label="Curated Items" />
        </div>
        <Link to="/stores" className={cn(buttonStyles({ size: 'lg' }), 'rounded-full')}>
          Explore All Creators
        </Link>
      </div>
      <div className="grid grid-cols-2 gap-3 sm:gap-4">
        {isPending && [1, 2, 3, 4].map((n) => <Skeleton key={n} className="h-64 rounded-xl opacity-15" />)}
        {stores?.map((store) => (
          <Link
            key={store.id}
            to={storePath(store.store_code)}
            className="focus-ring min-w-0 overflow-hidden rounded-xl bg-surface transition-transform motion-safe:animate-rise motion-safe:hover:-translate-y-1"
          >
            <ProductImage src={store.cover_url} alt="" className="aspect-square w-full sm:aspect-3/2" />
            <div className="px-3 pb-3 sm:px-4 sm:pb-4">
              <div className="-mt-6 mb-2 flex items-end justify-between">
                <StoreLogo store={store} />
                <OpenBadge store={store} />
              </div>
              <h3 className="font-semibold sm:text-base">{store.store_name}</h3>
              <p className="text-ink-soft">{store.city || 'Online Store'}</p>
              <NextOpening store={store} />
            </div>
          </Link>
        ))}
      </div>
    </section>
  )
}
