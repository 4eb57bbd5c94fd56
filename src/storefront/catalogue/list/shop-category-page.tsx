/*
 * Shows the products in stock for one category or for a whole group of categories, a page at a
 * time. The path is reduced to a slug and looked up among the menu's groups first, then among the
 * category names that a query returns. The product query waits for whichever lookup applies, and
 * the page number is read from the URL and written back to it.
 */
import { useQuery } from '@tanstack/react-query'
import { PackageSearch } from 'lucide-react'
import { Link, useParams, useSearchParams } from 'react-router'
import { capitalize } from '@/foundation/text/words'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { MARKETPLACE_CATEGORY_GROUPS, slugOf } from '../../frame/category-groups'
import { PAGE_TITLE, PAGE_WIDTH } from '../../frame/shop-styles'
import { useShopTitle } from '../../frame/use-shop-title'
import { ProductGrid } from '../product-grid'
import { categoriesQuery, PRODUCTS_PER_PAGE, productsQuery } from '../product-service'
import { readPage } from './list-address'
import { ShopPagination } from './shop-pagination'

/** The path names a group of the menu or one category, by its name or its slug. */
export default function ShopCategoryPage() {
  const { category = '' } = useParams()
  const [params, setParams] = useSearchParams()
  const page = readPage(params)
  const slug = slugOf(category)
  const group = MARKETPLACE_CATEGORY_GROUPS.find((one) => one.slug === slug)
  // A group brings its own category names, so this lookup runs only without one.
  const categories = useQuery({ ...categoriesQuery(true), enabled: !group })
  // Finds the stored spelling again, since the products are asked for by name and not by slug.
  const name = categories.data?.find(({ category_name }) => slugOf(category_name) === slug)?.category_name
  // If no name matches, the path's own text is sent as the category. The offset counts products,
  // not pages: page 3 skips two full pages. When the category lookup fails this query stays
  // disabled, which is why the grid is then given the failed lookup instead.
  const query = useQuery({
    ...productsQuery({
      categories: group?.categories ?? [name ?? category],
      inStockOnly: true,
      offset: (page - 1) * PRODUCTS_PER_PAGE,
    }),
    enabled: Boolean(group) || categories.isSuccess,
  })
  const title = group?.name ?? name ?? capitalize(category)
  useShopTitle(title)
  return (
    <div className={cn(PAGE_WIDTH, 'py-6 sm:py-10')}>
      <h1 className={PAGE_TITLE}>{title}</h1>
      <h2 className="mt-2 mb-8 text-base text-ink-soft">Browse products in this category</h2>
      <ProductGrid
        query={!group && categories.isError ? categories : query}
        products={query.data?.products}
        empty={
          <EmptyState
            icon={<PackageSearch />}
            title="No products found in this category."
            action={
              <Link to="/products" className={buttonStyles()}>
                View All Products
              </Link>
            }
          />
        }
      />
      <ShopPagination
        currentPage={page}
        totalItems={query.data?.total ?? 0}
        itemsPerPage={PRODUCTS_PER_PAGE}
        onPageChange={(next, replace) => setParams({ page: String(next) }, { replace })}
      />
    </div>
  )
}
