/*
 * Shows the shop's categories as tiles, or a message with a retry if they can't be loaded, or an
 * empty state if there are none.
 */
import { useQuery } from '@tanstack/react-query'
import { PackageSearch } from 'lucide-react'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { PAGE_TITLE, PAGE_WIDTH } from '../frame/shop-styles'
import { StorefrontErrorState } from '../frame/storefront-error-state'
import { useShopTitle } from '../frame/use-shop-title'
import { CategoryTiles } from './category-tiles'
import { categoriesQuery } from './product-service'

export default function ShopCategoriesPage() {
  const { data: categories, isError, refetch } = useQuery(categoriesQuery(true))
  useShopTitle('All Categories')
  // While loading, categories is undefined, which is neither an error nor a length of 0, so the
  // tiles are rendered with their 16 placeholders.
  return (
    <div className={cn(PAGE_WIDTH, 'py-6 sm:py-10')}>
      <h1 className={PAGE_TITLE}>All Categories</h1>
      <h2 className="sr-only">Categories</h2>
      <div className="mt-8">
        {isError ? (
          <StorefrontErrorState title="Unable to load the categories" onRetry={refetch} />
        ) : categories?.length === 0 ? (
          <EmptyState icon={<PackageSearch />} title="No products found" />
        ) : (
          <CategoryTiles categories={categories} placeholders={16} />
        )}
      </div>
    </div>
  )
}
