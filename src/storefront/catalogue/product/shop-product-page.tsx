/*
 * Shows one product, found by the slug in the address, with its variants, purchase controls and
 * related products. The slug's query comes first, and its product's id then drives the query for
 * the variants. When the slug changes, the previous product stays up as a dimmed, inert
 * placeholder until the new one arrives. A product of null means that there is none, and the
 * shopper is sent to the product list.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ArrowLeft, Share2 } from 'lucide-react'
import { useEffect } from 'react'
import { useNavigate, useParams } from 'react-router'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { toast, toastError } from '@/ui/toast'
import { PageLoading } from '../../frame/page-loading'
import { SectionHeading } from '../../frame/section-heading'
import { StorefrontErrorState } from '../../frame/storefront-error-state'
import { useShopTitle } from '../../frame/use-shop-title'
import { ProductGrid } from '../product-grid'
import { descriptionText, type MarketplaceProductViewRow } from '../product-row'
import { productQuery, relatedProductsQuery, variantsQuery } from '../product-service'
import { WishlistHeart } from '../wishlist-heart'
import { ProductDetails } from './product-details'
import { PRODUCT_BAR, PRODUCT_PAGE, ProductOverview } from './product-overview'
import { PurchaseControls } from './purchase-controls'

type ProductProps = { product: MarketplaceProductViewRow }

/**
 * The page reads no error state from the variants query, so its failure is described here, in the
 * query's meta.
 */
const REPORTED = { errorToast: { title: 'Error', description: 'Failed to load product details' } }

/**
 * A failure rejects the promise, also when the shopper closes the browser's share sheet, so the
 * caller has to catch it.
 */
async function share(product: MarketplaceProductViewRow) {
  const url = window.location.href
  if (navigator.share)
    return navigator.share({
      title: product.product_name,
      text: (product.online_description && descriptionText(product)) || 'Check out this product!',
      url,
    })
  // Awaited first, so that the toast appears only once the link is in the clipboard.
  await navigator.clipboard.writeText(url)
  toast({ title: 'Link copied!', description: 'Product link copied to clipboard' })
}

function RelatedProducts({ product }: ProductProps) {
  const query = useQuery(relatedProductsQuery(product))
  // Only a list known to be empty hides the section. While it loads, data is undefined and the
  // grid gets its four placeholders.
  if (query.data?.length === 0) return null
  return (
    <section className="mt-16">
      <SectionHeading title="You May Also Like" link={{ label: 'View All', to: '/products' }} />
      <ProductGrid query={query} products={query.data} placeholders={4} className="md:grid-cols-4" />
    </section>
  )
}

export default function ShopProductPage() {
  const { slug = '' } = useParams()
  const navigate = useNavigate()
  // The last variant stays up while the next one loads, but can't be bought meanwhile.
  const {
    data: product,
    isError,
    isPlaceholderData,
    refetch,
  } = useQuery({ ...productQuery(slug), placeholderData: keepPreviousData })
  // The empty id only fills the key until there is a product; until then the query is disabled and
  // fetches nothing.
  const { data: variants } = useQuery({
    ...variantsQuery(product?.product_id ?? ''),
    enabled: Boolean(product),
    meta: REPORTED,
  })
  // An empty SEO title falls back to the name as well, which ?? wouldn't do.
  useShopTitle(product?.seo_title || product?.product_name)
  useEffect(() => {
    // Undefined means no answer yet, so only null counts as not found.
    if (product !== null) return
    toastError('Product not found', 'This product may have been removed or is no longer available.')
    // Replaces the history entry, as going back would otherwise lead to the missing product and
    // redirect again.
    void navigate('/products', { replace: true })
  }, [product, navigate])

  // A product that is already there stays up when reading it again fails.
  if (!product && isError)
    return <StorefrontErrorState description="Failed to load product details" onRetry={refetch} />
  // Also covers null, for the moment until the effect above has navigated away.
  if (!product) return <PageLoading label="Loading Details" />
  return (
    <div className={PRODUCT_PAGE}>
      <div className={cn(PRODUCT_BAR, '-mx-2 flex items-center')}>
        <Button
          variant="ghost"
          icon={<ArrowLeft />}
          className="mr-auto px-2"
          onClick={() => void navigate(-1)}
        >
          Back
        </Button>
        <IconButton
          label="Share"
          icon={<Share2 />}
          className="rounded-full"
          onClick={() => void share(product).catch(console.error)}
        />
        <WishlistHeart product={product} />
      </div>
      <ProductOverview
        product={product}
        variants={variants}
        className={cn('transition-opacity', isPlaceholderData && 'opacity-60')}
      >
        <div inert={isPlaceholderData}>
          <PurchaseControls key={product.product_id} product={product} />
        </div>
        <div className="max-sm:order-1">
          <ProductDetails product={product} />
        </div>
      </ProductOverview>
      <RelatedProducts product={product} />
    </div>
  )
}
