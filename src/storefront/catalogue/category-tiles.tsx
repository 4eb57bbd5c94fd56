/*
 * Draws a grid of round tiles, each with a category's picture, name and product count and a link
 * to that category's page. While the categories load, skeletons fill the grid instead.
 */
import { Link } from 'react-router'
import { formatCount } from '@/foundation/text/plural'
import { Skeleton } from '@/ui/skeleton'
import { categoryPath } from '../frame/category-groups'
import { ProductImage } from './product-image'

interface CategoryTilesProps {
  /** Undefined while they load. */
  categories: { category_name: string; product_count: number; image: string | null }[] | undefined
  /**
   * How many skeletons to draw while `categories` is undefined; ignored after that.
   */
  placeholders: number
}

/**
 * An empty array doesn't count as loading, so it gives an empty grid without skeletons. Names
 * serve as React keys and must therefore be unique in the array.
 */
export function CategoryTiles({ categories, placeholders }: CategoryTilesProps) {
  return (
    <div className="grid grid-cols-4 gap-x-3 gap-y-5 sm:gap-x-5 lg:grid-cols-8">
      {!categories &&
        Array.from({ length: placeholders }, (_, n) => n).map((n) => (
          <Skeleton key={n} className="mb-13 aspect-square h-auto rounded-full" />
        ))}
      {categories?.map(({ category_name, product_count, image }) => (
        <Link
          key={category_name}
          to={categoryPath(category_name)}
          className="focus-ring group min-w-0 rounded-xl text-center text-xs motion-safe:animate-rise sm:text-sm"
        >
          <ProductImage
            src={image}
            alt=""
            className="mb-3 aspect-square w-full rounded-full transition-transform motion-safe:group-hover:scale-105"
          />
          <h3 className="font-medium">{category_name}</h3>
          <p className="text-ink-faint">{formatCount(product_count, 'Item')}</p>
        </Link>
      ))}
    </div>
  )
}
