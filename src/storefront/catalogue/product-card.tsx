/*
 * Draws one product of a list as a tile or as a row, whichever the view mode asks for. Both
 * layouts share the name link, the distance tag and the add-to-cart hook, and add one piece per
 * press. The link stretches over its nearest positioned ancestor, so each `article` has to stay
 * `relative`, and a control that is to be pressed by itself has to be stacked above the link with
 * a z-index.
 */
import { MapPin, Plus } from 'lucide-react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { PICTURE_TAG } from '../frame/shop-styles'
import { formatKilometres } from '../location/shopper-position'
import { ProductImage } from './product-image'
import { ProductLink } from './product-link'
import { ProductPrice } from './product-price'
import {
  descriptionText,
  fullNameOf,
  isOnSale,
  type MarketplaceProductViewRow,
  variantLabel,
} from './product-row'
import { useAddToCart } from './use-add-to-cart'
import { WishlistHeart } from './wishlist-heart'

export type ViewMode = 'grid' | 'list'
type CardProps = { product: MarketplaceProductViewRow }

const SALE_TAG = cn(PICTURE_TAG, 'bg-danger text-white')
/**
 * The transparent border of 5 pixels belongs to the pressable target, but `bg-clip-padding` keeps
 * the background out of it. The exclamation marks let hover and focus win over the opacity of 0,
 * whatever the order of the style rules.
 */
const OVER_PICTURE = cn(
  // On touch the disc is smaller than its target, so that it covers little of the picture.
  'absolute z-10 rounded-full border-transparent bg-surface bg-clip-padding pointer-coarse:border-5',
  // Where there is a mouse, a control waits for it or for the keyboard's focus.
  'transition-opacity pointer-fine:opacity-0 group-focus-within:opacity-100! group-hover:opacity-100!',
)

/** Its link covers the whole card; the buttons are stacked above it. */
function CardName({ product }: CardProps) {
  // The cover is the link's `::after`, so the focus ring drawn on it goes round the whole card.
  // The lone space keeps the name and the size apart where they are read as one text. Without a
  // size label the second span is empty.
  return (
    <h3 className="font-medium text-ink">
      <ProductLink
        product={product}
        className="block outline-none after:absolute after:inset-0 after:rounded-xl focus-visible:after:ring-2 focus-visible:after:ring-brand-600"
      >
        <span className="line-clamp-2">{product.product_name}</span>{' '}
        {/* On a line of its own, since a long name would push the size out of view. */}
        <span className="line-clamp-2 font-normal text-ink-soft">{variantLabel(product)}</span>
      </ProductLink>
    </h3>
  )
}

function Distance({ product }: CardProps) {
  // Only null hides the tag: a distance of 0 metres is still shown.
  if (product.distance_meters === null) return null
  return (
    <span className={PICTURE_TAG}>
      <MapPin aria-hidden="true" />
      {formatKilometres(product.distance_meters)}
    </span>
  )
}

function GridTile({ product }: CardProps) {
  const { add, isAdding } = useAddToCart(product)
  // The picture's box has no z-index of its own, so the `z-10` of its buttons counts against the
  // link's cover; giving the box one could put them under it. The picture has an empty `alt`,
  // since the name below already says what it shows. The hidden full name tells one Quick Add
  // button from the next. A sold-out product loses that button but keeps its link and its heart.
  return (
    <article className="group relative min-w-0 motion-safe:animate-rise">
      <div className="relative mb-3 overflow-hidden rounded-xl">
        <ProductImage
          src={product.variant_image}
          alt=""
          className="aspect-4/5 w-full transition-transform duration-500 motion-safe:group-hover:scale-105"
        />
        <div className="absolute top-2 left-2 flex flex-col items-start gap-1">
          {!product.in_stock && <span className={cn(PICTURE_TAG, 'bg-ink text-surface')}>Sold Out</span>}
          {isOnSale(product) && <span className={SALE_TAG}>-{product.discount_percentage}%</span>}
          <Distance product={product} />
        </div>
        <WishlistHeart
          product={product}
          className={cn('top-1 right-1 pointer-fine:top-2 pointer-fine:right-2', OVER_PICTURE)}
        />
        {product.in_stock && (
          <Button
            busy={isAdding}
            icon={<Plus />}
            onClick={() => add(1)}
            className={cn(
              'right-1 bottom-1 px-0 shadow-none pointer-fine:inset-x-2 pointer-fine:bottom-2',
              OVER_PICTURE,
            )}
          >
            <span className="pointer-coarse:sr-only">Quick Add</span>
            <span className="sr-only">{fullNameOf(product)}</span>
          </Button>
        )}
      </div>
      <CardName product={product} />
      <p className="truncate text-ink-faint">{product.store_name}</p>
      <ProductPrice product={product} className="mt-1" />
    </article>
  )
}

function ListRow({ product }: CardProps) {
  const { add, isAdding } = useAddToCart(product)
  // The heart and the cart button need no positioning here, as flex items take a z-index without
  // it. The tags are placed against the `article` and so lie over the picture at its left edge.
  // Filtering the store and category names drops the dot along with a missing one.
  return (
    <article className="relative flex min-w-0 gap-4 motion-safe:animate-rise sm:gap-6">
      <ProductImage src={product.variant_image} alt="" className="size-28 shrink-0 rounded-xl sm:size-40" />
      <div className="absolute top-2 left-2 flex flex-col items-start gap-1">
        {isOnSale(product) && <span className={SALE_TAG}>Sale</span>}
        <Distance product={product} />
      </div>
      <div className="flex min-w-0 flex-1 flex-col">
        <div className="flex items-center justify-between gap-2">
          <p className="truncate text-ink-faint">
            {[product.store_name, product.category_name].filter(Boolean).join(' · ')}
          </p>
          <WishlistHeart product={product} className="z-10" />
        </div>
        <CardName product={product} />
        <p className="mt-1 line-clamp-2 text-ink-soft">{descriptionText(product)}</p>
        <div className="mt-auto flex flex-wrap items-center justify-between gap-2 pt-2">
          <ProductPrice product={product} className="text-base" />
          {product.in_stock ? (
            <Button busy={isAdding} onClick={() => add(1)} className="z-10">
              {isAdding ? 'Adding...' : 'Add to Cart'} <span className="sr-only">{fullNameOf(product)}</span>
            </Button>
          ) : (
            <span className="text-ink-faint">Out of Stock</span>
          )}
        </div>
      </div>
    </article>
  )
}

export function ProductCard({ product, viewMode = 'grid' }: CardProps & { viewMode?: ViewMode }) {
  // The two modes are different components, so a switch mounts the card anew and its local state
  // starts over.
  return viewMode === 'grid' ? <GridTile product={product} /> : <ListRow product={product} />
}
