/*
 * Lists partner stores, narrowed by a search text, a city and the shopper's position. The three
 * are merged into one filter object, which drives a single store query; the city chips come from a
 * query of their own, so either can fail without the other. Placeholders, the error and the empty
 * message are chosen from the state of the store query alone.
 */
import { useQuery } from '@tanstack/react-query'
import { Search, Store } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { Input } from '@/ui/input'
import { Skeleton } from '@/ui/skeleton'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { CHIP, EYEBROW, PAGE_TITLE, PAGE_WIDTH } from '../frame/shop-styles'
import { StorefrontErrorState } from '../frame/storefront-error-state'
import { useShopTitle } from '../frame/use-shop-title'
import { LocationFilter } from '../location/location-filter'
import { useNearbyFilters } from '../location/use-shopper-location'
import { StoreCard } from './store-card'
import { citiesQuery, storesQuery } from './store-service'

export default function ShopStoresPage() {
  const [params] = useSearchParams()
  // The address gives only the starting values of the search and the city. Later typing and clicks
  // stay in this state and are not written back to the address.
  const [search, setSearch] = useState(params.get('search') ?? '')
  const [city, setCity] = useState(params.get('city') ?? '')
  const near = useNearbyFilters()
  // The input shows `search` at once, while the query waits for this delayed copy, so that not
  // every keystroke becomes a request.
  const query = useDebouncedValue(search)
  // A chosen city says where to look, wherever the shopper is.
  const reach = near && city ? { ...near, radiusMeters: 20_100_000 } : near
  // `reach` is spread last and adds nothing when there is no position. With a position and a city
  // its radius is 20,100 km, more than half the Earth's circumference, so distance shuts out no
  // store in that city.
  const { data, isError, refetch } = useQuery(
    storesQuery({ query, city, hasProducts: true, limit: 12, ...reach }),
  )
  // An empty list, also while loading, hides the row of chips. The row holds up to five cities,
  // after an empty name that clears the filter.
  const { data: cities = [] } = useQuery(citiesQuery)
  useShopTitle('Partner Brands')
  return (
    <div className={cn(PAGE_WIDTH, 'py-6 sm:py-10')}>
      <p className={cn(EYEBROW, 'mb-2')}>Directory</p>
      <h1 className={PAGE_TITLE}>Partner Brands</h1>
      <div className="mt-6 flex flex-wrap items-center gap-3">
        <Input
          aria-label="Search for a store"
          placeholder="Search for a store or brand..."
          className="max-w-md"
          leading={<Search />}
          value={search}
          onValueChange={setSearch}
        />
        <LocationFilter />
      </div>
      {cities.length > 0 && (
        <div className="-mx-1 mt-3 flex gap-2 overflow-x-auto p-1 [scrollbar-width:none]">
          {['', ...cities.slice(0, 5)].map((name) => (
            <button
              key={name}
              type="button"
              aria-pressed={name === city}
              className={CHIP}
              onClick={() => setCity(name)}
            >
              {name || 'All Locations'}
            </button>
          ))}
        </div>
      )}
      {isError && <StorefrontErrorState title="Unable to load stores" onRetry={refetch} />}
      {data?.total === 0 && <EmptyState icon={<Store />} title="No stores found matching your criteria." />}
      <div className="mt-8 grid gap-x-6 gap-y-10 sm:grid-cols-2 lg:grid-cols-3">
        {!data &&
          !isError &&
          [1, 2, 3, 4, 5, 6].map((n) => <Skeleton key={n} className="aspect-4/3 h-auto rounded-xl" />)}
        {data?.stores.map((store) => (
          <StoreCard key={store.id} store={store} />
        ))}
      </div>
    </div>
  )
}
