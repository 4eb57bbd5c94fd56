/*
 * Searches the products for the words in the URL and shows at most 50 of them, without further
 * pages. Typing changes only a draft; submitting the form writes it to `q`, which renames the page
 * and starts the query. With no `q` the query stays off and a prompt takes the place of the grid.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowRight, Search, SearchX } from 'lucide-react'
import type { FormEvent } from 'react'
import { useSearchParams } from 'react-router'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { NothingFound } from '../../frame/nothing-found'
import { CHIP, PAGE_TITLE, PAGE_WIDTH } from '../../frame/shop-styles'
import { useShopTitle } from '../../frame/use-shop-title'
import { ProductGrid } from '../product-grid'
import { productsQuery } from '../product-service'
import { useDraft } from './use-draft'

/**
 * The keys go into the URL as `sort`, and the buttons appear in this order.
 */
const ORDERS = { relevance: 'Relevance', price_asc: 'Price: Low to High', price_desc: 'Price: High to Low' }

export default function ShopSearchPage() {
  const [params, setParams] = useSearchParams()
  const q = params.get('q') ?? ''
  const sort = params.get('sort') ?? 'relevance'
  // Typing alone must not search, so the field has its own text. It takes over `q` when that
  // changes, for instance on Back.
  const [text, setText] = useDraft(q)
  // `name` is accepted from the URL although no button offers it, and is sent as `name_asc`. Other
  // values are passed on as they stand.
  const query = useQuery({
    ...productsQuery({ query: q, limit: 50, sortBy: sort === 'name' ? 'name_asc' : sort }),
    enabled: q !== '',
  })
  const title = q ? `Results for "${q}"` : 'Search Collection'
  useShopTitle(title)

  // Without `preventDefault` the browser would submit the form itself and reload the page. Blank
  // text is ignored, and spaces around the words are cut, so "  tea " searches for `tea`. The sort
  // is passed along because `setParams` replaces all the parameters, not just those named.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (text.trim()) setParams({ q: text.trim(), sort })
  }

  // The sort buttons go away only for a known total of 0. While a search loads its total is
  // undefined, so they stay.
  return (
    <div className={cn(PAGE_WIDTH, 'space-y-6 py-6 sm:py-10')}>
      <h1 className={cn(PAGE_TITLE, 'wrap-anywhere')}>{title}</h1>
      <div className="flex flex-wrap items-center justify-between gap-4">
        <form onSubmit={submit} className="flex w-full max-w-md gap-2">
          <Input
            aria-label="Search products"
            placeholder="Search products, brands, categories..."
            value={text}
            onValueChange={setText}
          />
          <IconButton type="submit" variant="primary" label="Search" icon={<ArrowRight />} />
        </form>
        {q && query.data?.total !== 0 && (
          <div className="flex gap-2 overflow-x-auto p-1 [scrollbar-width:none]">
            {Object.entries(ORDERS).map(([order, label]) => (
              <button
                key={order}
                type="button"
                aria-pressed={order === sort}
                className={CHIP}
                onClick={() => setParams({ q, sort: order })}
              >
                {label}
              </button>
            ))}
          </div>
        )}
      </div>
      <h2 className="sr-only">Products</h2>
      {q ? (
        <ProductGrid
          query={query}
          products={query.data?.products}
          isPartial={query.data?.is_partial}
          className="xl:grid-cols-5"
          empty={
            <NothingFound
              icon={<SearchX />}
              title="No results found"
              description="Try other words, or look through everything we sell."
              link={{ label: 'View All Products', to: '/products' }}
            />
          }
        />
      ) : (
        <EmptyState icon={<Search />} title="Start typing to discover products" />
      )}
    </div>
  )
}
