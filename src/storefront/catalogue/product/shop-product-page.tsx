import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ArrowLeft, BadgeCheck, Share2 } from 'lucide-react'
import { useEffect } from 'react'
import { Link, useNavigate, useParams } from 'react-router'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { toast, toastError } from '@/ui/toast'
import { PageLoading } from '../../frame/page-loading'
import { SectionHeading } from '../../frame/section-heading'
import { CHIP, PAGE_TITLE, PAGE_WIDTH, PICTURE_TAG, TEXT_LINK } from '../../frame/shop-styles'
import { StorefrontErrorState } from '../../frame/storefront-error-state'
import { useShopTitle } from '../../frame/use-shop-title'
import { storePath } from '../../stores/store-service'
import { ProductGrid } from '../product-grid'
import { ProductImage } from '../product-image'
import { ProductLink } from '../product-link'
import { ProductPrice } from '../product-price'
import { descriptionText, isOnSale, type MarketplaceProductViewRow } from '../product-row'
import { productQuery, relatedProductsQuery, variantsQuery } from '../product-service'
import { WishlistHeart } from '../wishlist-heart'
import { ProductDetails } from './product-details'
import { PurchaseControls } from './purchase-controls'

type ProductProps = { product: MarketplaceProductViewRow }

const REPORTED = { errorToast: { title: 'Error', description: 'Failed to load product details' } }

async function share(product: MarketplaceProductViewRow) {
  const url = window.location.href
  if (navigator.share)
    return navigator.share({
      title: product.product_name,
      text: (product.online_description && descriptionText(product)) || 'Check out this product!',
      url,
    })
  await navigator.clipboard.writeText(url)
  toast({ title: 'Link copied!', description: 'Product link copied to clipboard' })
}

function Variants({ product }: ProductProps) {
  const { data: variants = [] } = useQuery({ ...variantsQuery(product.product_id), meta: REPORTED })
  if (variants.length < 2) return null
  return (
    <nav aria-label="Variants">
      <p className="mb-2 font-medium">Variants</p>
      <div className="flex flex-wrap gap-2">
        {variants.map((variant) => (
          <ProductLink
            key={variant.variant_id}
            product={variant}
            replace
            aria-current={variant.variant_id === product.variant_id ? 'page' : undefined}
            className={cn(CHIP, !variant.in_stock && 'line-through')}
          >
            {variant.variant_name || 'Default'}
          </ProductLink>
        ))}
      </div>
    </nav>
  )
}

function RelatedProducts({ product }: ProductProps) {
  const query = useQuery(relatedProductsQuery(product))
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
  useShopTitle(product?.seo_title || product?.product_name)
  useEffect(() => {
    if (product !== null) return
    toastError('Product not found', 'This product may have been removed or is no longer available.')
    void navigate('/products', { replace: true })
  }, [product, navigate])

  if (!product && isError)
    return <StorefrontErrorState description="Failed to load product details" onRetry={refetch} />
  if (!product) return <PageLoading label="Loading Details" />
  return (
    <div className={cn(PAGE_WIDTH, 'pt-2 pb-16 sm:pt-4')}>
      <div className="-mx-2 mb-2 flex items-center sm:mb-4">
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
      <div
        className={cn(
          'grid items-start gap-6 transition-opacity md:grid-cols-2 lg:gap-16',
          isPlaceholderData && 'opacity-60',
        )}
      >
        <div className="relative">
          <ProductImage
            src={product.variant_image}
            alt={product.product_name}
            loading="eager"
            className="aspect-square w-full rounded-xl"
          />
          {isOnSale(product) && (
            <span className={cn(PICTURE_TAG, 'absolute top-4 left-4 bg-danger text-white')}>
              Save {product.discount_percentage}%
            </span>
          )}
        </div>
        <div className="min-w-0 space-y-6">
          <div className="space-y-2 sm:space-y-3">
            <p className="flex items-center gap-2">
              <Link to={storePath(product.store_code)} className={cn(TEXT_LINK, 'min-w-0')}>
                {product.store_name}
              </Link>
              {product.store_is_active && (
                <Badge icon={<BadgeCheck />} className="shrink-0">
                  Verified
                </Badge>
              )}
            </p>
            <h1 className={PAGE_TITLE}>{product.product_name}</h1>
            <ProductPrice product={product} className="text-xl sm:text-2xl" />
            <p className="line-clamp-3 text-base text-ink-soft">{descriptionText(product)}</p>
          </div>
          <Variants product={product} />
          <div inert={isPlaceholderData}>
            <PurchaseControls key={product.product_id} product={product} />
          </div>
          <ProductDetails product={product} />
        </div>
      </div>
      <RelatedProducts product={product} />
    </div>
  )
}
