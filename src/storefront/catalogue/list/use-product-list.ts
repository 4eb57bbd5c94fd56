/*
 * Keeps the state of a product list in the URL's search parameters and turns it into catalogue
 * filters. The address is read from an optimistic copy of the parameters, changes go through `go`,
 * which writes a whole new address, and the filters are derived afresh on each render. Search text
 * and prices reach the filters debounced, while the returned address has them at once.
 */
import { startTransition, useEffect, useEffectEvent, useOptimistic, useRef } from 'react'
import { useSearchParams } from 'react-router'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { KEEP_SCROLL } from '../../frame/use-scroll-to-top'
import { useNearbyFilters } from '../../location/use-shopper-location'
import { type MarketplaceProductFilters, PRODUCTS_PER_PAGE } from '../product-service'
import { type ListAddress, readListAddress, writeListAddress } from './list-address'

/**
 * An empty field means no bound; `Number('')` would make it 0.
 */
const amount = (text: string) => (text === '' ? undefined : Number(text))

export type ProductList = ReturnType<typeof useProductList>

/** The product list's state, and the catalogue filters that it comes to. Any change returns to page 1. */
export function useProductList() {
  const [params, setParams] = useSearchParams()
  // The router updates its address late: until then this one holds, unless another navigation takes its place.
  const [written, setWritten] = useOptimistic(params.toString())
  const address = readListAddress(new URLSearchParams(written))
  const near = useNearbyFilters()
  const { brands, minPrice, maxPrice, inStockOnly, deliveryOnly } = address

  function go(changes: Partial<ListAddress>, replace = false) {
    // `changes` is spread last, so `go({ page: 4 })` does reach page 4, while a change of brands
    // alone lands on page 1.
    const next = writeListAddress({ ...address, page: 1, ...changes })
    // An optimistic value has to be set in a transition and lasts until that ends, so both updates
    // share one.
    startTransition(() => {
      setWritten(next.toString())
      setParams(next, { replace, state: KEEP_SCROLL })
    })
  }

  const area = Object.values(near ?? {}).join()
  const listedArea = useRef(area)
  const returnToStart = useEffectEvent(() => address.nearby && address.page > 1 && go({}, true))
  // Another position or radius may have fewer pages.
  useEffect(() => {
    // On mount the two are equal, so an address opened at page 3 stays there.
    if (listedArea.current === area) return
    listedArea.current = area
    returnToStart()
  }, [area])

  // Page 3 has offset 48, after two pages of 24. With `nearby` off the last spread adds nothing,
  // so neither the place nor `deliveryOnly` is sent.
  const filters: MarketplaceProductFilters = {
    query: useDebouncedValue(address.search),
    categories: address.categories,
    brands,
    minPrice: amount(useDebouncedValue(minPrice)),
    maxPrice: amount(useDebouncedValue(maxPrice)),
    inStockOnly,
    sortBy: address.sort,
    offset: (address.page - 1) * PRODUCTS_PER_PAGE,
    ...(address.nearby && { ...near, deliveryOnly }),
  }
  return {
    ...address,
    filters,
    isNear: address.nearby && near !== null,
    activeCount: address.categories.length + brands.length + [minPrice, maxPrice].filter(Boolean).length,
    go,
    // Where to look is kept; the rest becomes what an empty address reads as.
    clearAll: () => go({ ...readListAddress(new URLSearchParams()), nearby: address.nearby, deliveryOnly }),
  }
}
