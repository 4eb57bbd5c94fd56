/*
 * Composes the home page from the hero and a stack of sections, each with its own queries, so one
 * that is slow or fails doesn't hold up the others. `ShopHomePage` itself asks for the featured
 * and the newest products, while `Collections`, `StoreSpotlight` and `NearYou` ask for theirs. The
 * sections differ in what they do when empty: some disappear, others say that nothing was found.
 */
import { keepPreviousData, usePrefetchQuery, useQuery } from '@tanstack/react-query'
import { PackageSearch } from 'lucide-react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { CategoryTiles } from '../catalogue/category-tiles'
import { ProductGrid } from '../catalogue/product-grid'
import {
  categoriesQuery,
  featuredProductsQuery,
  newArrivalsQuery,
  productsQuery,
} from '../catalogue/product-service'
import { SectionHeading } from '../frame/section-heading'
import { PAGE_WIDTH } from '../frame/shop-styles'
import { useShopTitle } from '../frame/use-shop-title'
import { LocationFilter } from '../location/location-filter'
import { formatKilometres } from '../location/shopper-position'
import { useNearbyFilters } from '../location/use-shopper-location'
import { HomeHero } from './home-hero'
import { StoreSpotlight } from './store-spotlight'

/**
 * Serves as both the limit and the number of placeholders, so a full set of tiles replaces as many
 * placeholders.
 */
const TILES = 8

function Collections() {
  const { data: categories, isPending } = useQuery(categoriesQuery(true))
  // Once the query has settled, an empty list and a failure without data both remove the section,
  // heading included. While it is pending the section stays, with placeholders.
  if (!isPending && !categories?.length) return null
  return (
    <section>
      <SectionHeading title="Collections" link={{ label: 'View all categories', to: '/categories' }} />
      <CategoryTiles categories={categories?.slice(0, TILES)} placeholders={TILES} />
    </section>
  )
}

function NearYou() {
  // Null until the shopper has a position. Spreading null adds no filters, and `enabled` then
  // keeps the query from running, so products without a position are never asked for here.
  const near = useNearbyFilters()
  // A new position or radius makes a new query; `keepPreviousData` leaves the products of the last
  // one on screen until its answer arrives, instead of going back to placeholders.
  const query = useQuery({
    ...productsQuery({ ...near, inStockOnly: true, sortBy: 'distance', limit: 8 }),
    enabled: near !== null,
    placeholderData: keepPreviousData,
  })
  // The panel for setting a position is always shown, the products only with one. The heading uses
  // the same radius as the query: 2500 metres reads 'within 2.5km'.
  return (
    <section className="space-y-6">
      <div className="flex flex-wrap items-center justify-between gap-4 rounded-xl bg-canvas p-5 sm:px-12 sm:py-8">
        <div>
          <h2 className="font-semibold text-base sm:text-lg">Find Stores Near You</h2>
          <p className="text-ink-soft">Set your location to discover nearby stores</p>
        </div>
        <LocationFilter />
      </div>
      {near && (
        <div>
          <SectionHeading
            title="Near You"
            description={`Products from stores within ${formatKilometres(near.radiusMeters)}`}
            link={{ label: 'View All Nearby', to: '/products?location=true' }}
          />
          <ProductGrid
            query={query}
            products={query.data?.products}
            placeholders={4}
            empty={<EmptyState title="No products found" description="Try a wider radius or another city." />}
          />
        </div>
      )}
    </section>
  )
}

export default function ShopHomePage() {
  // Asked for before the page is drawn, and ahead of the sections' counts over the whole catalogue.
  usePrefetchQuery(featuredProductsQuery)
  usePrefetchQuery(newArrivalsQuery)
  // `useQuery` starts its request in an effect, and React runs children's effects before their
  // parent's, so without the prefetch above the sections' requests would go first. These two calls
  // read the entries that the prefetch has already filled or begun.
  const featured = useQuery(featuredProductsQuery)
  const arrivals = useQuery(newArrivalsQuery)
  useShopTitle()
  // Only an empty answer hides Featured. While loading or after a failure `featured.data` is
  // undefined, `undefined !== 0` holds, and the grid stays to show the state of its query. Latest
  // Arrivals has no such test and passes an `empty` message instead.
  return (
    <>
      <HomeHero />
      <div className={cn(PAGE_WIDTH, 'space-y-12 py-10 sm:space-y-16 sm:py-16')}>
        <Collections />
        <StoreSpotlight />
        <NearYou />
        {featured.data?.length !== 0 && (
          <section>
            <SectionHeading title="Featured" />
            <ProductGrid query={featured} products={featured.data} placeholders={4} />
          </section>
        )}
        <section>
          <SectionHeading
            eyebrow="Fresh In"
            title="Latest Arrivals"
            description="Stay ahead of the curve with our newest additions. Handpicked daily for the discerning shopper."
          />
          <ProductGrid
            query={arrivals}
            products={arrivals.data}
            placeholders={4}
            empty={<EmptyState icon={<PackageSearch />} title="No products found" />}
          />
          <p className="mt-10 text-center">
            <Link to="/products" className={cn(buttonStyles({ size: 'lg' }), 'rounded-full')}>
              View All Products
            </Link>
          </p>
        </section>
      </div>
    </>
  )
}
