/*
 * Loads a store's own collections and shows each as a titled section with an optional banner and a
 * sideways row of products. The sections keep the order in which the backend returns them.
 */
import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { cn } from '@/ui/cn'
import { ProductGrid } from '../catalogue/product-grid'
import { catalogueQuery } from '../catalogue/product-service'
import { SectionHeading } from '../frame/section-heading'

/**
 * Columns of 44%, 30% and 22% leave the next product partly in view, a hint that the row scrolls:
 * two columns of 44% fill 88% of the width.
 */
const ROW =
  'grid-flow-col grid-cols-none auto-cols-[44%] -mx-1 overflow-x-auto p-1 pb-3 sm:auto-cols-[30%] md:grid-cols-none lg:auto-cols-[22%] lg:grid-cols-none'

const collectionsQuery = (storeId: string) =>
  catalogueQuery(['store-collections', storeId], async () =>
    unwrap(await backendClient.rpc('storefront_collections', { p_store_id: storeId })),
  )

/**
 * A lone wide image serves all widths. With only a mobile image, the `img` has no source from
 * 40rem up and is hidden there.
 */
function Banner({ image, image_mobile }: { image: string | null; image_mobile: string | null }) {
  if (!image && !image_mobile) return null
  return (
    <picture>
      {image_mobile && <source media="(width < 40rem)" srcSet={image_mobile} />}
      <img
        src={image ?? undefined}
        alt=""
        loading="lazy"
        className={cn(
          'mb-6 aspect-21/9 w-full rounded-xl bg-line-soft object-cover',
          image_mobile && 'max-sm:aspect-4/3',
          !image && 'sm:hidden',
        )}
      />
    </picture>
  )
}

/** The store's own sections. Without them, or until they are there, the page has all of its products below. */
export function StoreCollections({ storeId }: { storeId: string }) {
  const query = useQuery(collectionsQuery(storeId))
  // While loading, or after a failed first load, `data` is undefined and nothing is rendered.
  return query.data?.map(({ id, name, products, ...banners }) => (
    <section key={id} aria-label={name}>
      <SectionHeading title={name} />
      <Banner {...banners} />
      <ProductGrid query={query} products={products} className={ROW} />
    </section>
  ))
}
