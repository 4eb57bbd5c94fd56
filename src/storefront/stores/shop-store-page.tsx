/*
 * Shows one store, found by the code or slug in the address: its heading, description, facts,
 * collections and a paged product list. The page component settles which store it is, and the view
 * below it starts the category and product queries only once that store is known. Category and
 * page number live in the view's state, and the product query is derived from them, so a click on
 * a chip or page changes the state and the query follows.
 */
import { useQuery } from '@tanstack/react-query'
import { BadgeCheck, Store } from 'lucide-react'
import { useState } from 'react'
import { useParams } from 'react-router'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { calculateDistance, formatDistance } from '@/services/online-store/coordinates'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { ShopPagination } from '../catalogue/list/shop-pagination'
import { ProductGrid } from '../catalogue/product-grid'
import { catalogueQuery, marketplaceProductService, productsQuery } from '../catalogue/product-service'
import { NothingFound } from '../frame/nothing-found'
import { PageLoading } from '../frame/page-loading'
import { SectionHeading } from '../frame/section-heading'
import { CHIP, PAGE_TITLE, PAGE_WIDTH } from '../frame/shop-styles'
import { StorefrontErrorState } from '../frame/storefront-error-state'
import { useShopName, useShopTitle } from '../frame/use-shop-title'
import { useSupportAddress } from '../frame/use-support-address'
import { useShopperLocation } from '../location/use-shopper-location'
import { StoreCollections } from './store-collections'
import { StoreFacts } from './store-facts'
import { StoreLogo } from './store-logo'
import { type DirectoryStore, storeQuery } from './store-service'

const PAGE_SIZE = 100

/**
 * The store's id is in the key, so two stores never share an entry.
 */
const storeCategoriesQuery = (storeId: string) =>
  catalogueQuery(['store-categories', storeId], async () => {
    const categories = await marketplaceProductService.getAvailableCategories({ storeId })
    // Sorting in place is harmless, since `map` has just made a new array. The default order goes
    // by character code, which puts "Zips" before "apples".
    return categories.map(({ category_name }) => category_name).sort()
  })

function StoreHeading({ store }: { store: DirectoryStore }) {
  const { location } = useShopperLocation()
  const { latitude, longitude } = store
  // Coordinates are compared with null, not tested for truth, because 0 is a real latitude or
  // longitude. Without the shopper's position or either coordinate the distance stays null and its
  // line is left out.
  const distance =
    location && latitude !== null && longitude !== null
      ? calculateDistance(location, { latitude, longitude })
      : null
  // The country appears only next to a city, and an empty one falls back to Kenya.
  return (
    <div className="flex items-center gap-4 sm:gap-6">
      <StoreLogo store={store} className="size-20 sm:size-28" />
      <div className="min-w-0 space-y-1.5">
        <p className="flex gap-2">
          {store.verified && <Badge icon={<BadgeCheck />}>Official Store</Badge>}
          {store.business_type && (
            <Badge className="capitalize">{humanizeSnakeCase(store.business_type)}</Badge>
          )}
        </p>
        <h1 className={PAGE_TITLE}>{store.store_name}</h1>
        <p className="flex flex-wrap gap-x-3 text-ink-soft">
          {store.city && <span>{`${store.city}, ${store.country || 'Kenya'}`}</span>}
          {distance !== null && <span>Approximately {formatDistance(distance)} away</span>}
        </p>
      </div>
    </div>
  )
}

function StoreView({ store }: { store: DirectoryStore }) {
  const shopName = useShopName()
  // Both values sit in one state so that they change in a single render. Choosing a category goes
  // back to page 1, since page 4 of all products may lie past the end of a smaller category. An
  // empty category stands for all products, and is the value of the first chip.
  const [{ category, page }, setShown] = useState({ category: '', page: 1 })
  // Until the categories arrive, or if they fail to load, the empty list leaves out the badges and
  // chips while the products still show.
  const { data: categories = [] } = useQuery(storeCategoriesQuery(store.id))
  // Pages count from 1 and offsets from 0: page 3 asks for 100 products from offset 200. The
  // pagination gets the same page size, so its page count and these offsets agree.
  const query = useQuery(
    productsQuery({
      storeId: store.id,
      categories: category ? [category] : [],
      limit: PAGE_SIZE,
      offset: (page - 1) * PAGE_SIZE,
    }),
  )
  return (
    <div className={cn(PAGE_WIDTH, 'space-y-5 py-5 sm:space-y-8 sm:py-10')}>
      <StoreHeading store={store} />
      <section>
        <h2 className="font-semibold">About the Brand</h2>
        <p className="mt-1 max-w-2xl text-base text-ink-soft">
          {store.description ||
            `Welcome to the official ${store.store_name} store on ${shopName}. Discover our collection of premium products.`}
        </p>
        <p className="mt-3 flex flex-wrap gap-1.5 max-sm:hidden">
          {categories.slice(0, 6).map((name) => (
            <Badge key={name}>{name}</Badge>
          ))}
        </p>
      </section>
      <StoreFacts store={store} />
      {/* Turning the page scrolls to the top, where its products must not be far below. */}
      {page === 1 && <StoreCollections storeId={store.id} />}
      <section>
        <SectionHeading title="Collection" />
        {categories.length > 0 && (
          <div className="-mx-1 -mt-2 mb-5 flex gap-2 overflow-x-auto p-1 [scrollbar-width:none] md:flex-wrap">
            {['', ...categories].map((name) => (
              <button
                key={name}
                type="button"
                aria-pressed={name === category}
                className={CHIP}
                onClick={() => setShown({ category: name, page: 1 })}
              >
                {name || 'All Products'}
              </button>
            ))}
          </div>
        )}
        <ProductGrid
          query={query}
          products={query.data?.products}
          empty={<EmptyState title="No products found in this category." />}
        />
        <ShopPagination
          currentPage={page}
          totalItems={query.data?.total ?? 0}
          itemsPerPage={PAGE_SIZE}
          onPageChange={(next) => setShown({ category, page: next })}
        />
      </section>
    </div>
  )
}

export default function ShopStorePage() {
  const { storeCode = '' } = useParams()
  const support = useSupportAddress()
  // The order of the checks below matters. Data comes first, so that a store already loaded stays
  // on screen if a later refetch fails. Once pending and error are ruled out, what remains is a
  // successful answer of null, meaning that no store has this code.
  const { data: store, isPending, isError, refetch } = useQuery(storeQuery(storeCode))
  useShopTitle(store?.store_name)
  // The key remounts the view when the address changes to another store. Otherwise the category
  // and page chosen in the previous store would carry over to this one.
  if (store) return <StoreView key={store.id} store={store} />
  if (isPending) return <PageLoading label="Loading Store..." />
  if (isError) return <StorefrontErrorState title="Unable to load this store" onRetry={refetch} />
  return (
    <NothingFound
      icon={<Store />}
      title="Store Not Found"
      // Orders link here, also those of a store that was suspended since.
      description={`The store you are looking for does not exist or has been removed. If you have ordered from it, write to ${support}.`}
      link={{ label: 'Back to Directory', to: '/stores' }}
    />
  )
}
