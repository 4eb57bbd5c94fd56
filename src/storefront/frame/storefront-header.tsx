/*
 * Draws the bar at the top of the storefront: brand, delivery place, search, and the actions for
 * wishlist, cart and account, with the category menu below. The wishlist and cart buttons only
 * toggle state; `StorefrontLayout` draws the panels when `isOpen` says so.
 */
import { Heart, MapPin, ShoppingBag, User } from 'lucide-react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { useCart } from '../cart/use-cart'
import { useShopperLocation } from '../location/use-shopper-location'
import { useWishlist } from '../wishlist/use-wishlist'
import { CategoryNavigation } from './category-navigation'
import { SearchAutocomplete } from './search-autocomplete'
import { ShopBrand } from './shop-brand'
import { HEADER_ROWS } from './shop-styles'

/**
 * The icon with its padding is 20 + 2 × 10 = 40 pixels wide, so `min-w-11` is what brings a button
 * without a visible label to 44. `relative` makes the button the box that `Count` is placed in.
 */
const ACTION =
  'focus-ring relative flex h-11 min-w-11 items-center justify-center gap-3 rounded-full px-2.5 font-medium hover:bg-ink/6 [&_svg]:size-5'
/**
 * Below the `lg` width the label is hidden from sight but still read out; the icons are
 * `aria-hidden`, so it is the button's name.
 */
const LABEL = 'max-lg:sr-only'

function Count({ count, className }: { count: number; className: string }) {
  // An empty cart or wishlist shows no badge instead of a 0.
  if (count === 0) return null
  return (
    <span
      className={cn(
        'absolute top-0.5 left-5.5 min-w-4.5 rounded-full px-1 text-center text-[0.6875rem] text-white tabular-nums leading-4.5',
        className,
      )}
    >
      {count}
    </span>
  )
}

export function StorefrontHeader() {
  const cart = useCart()
  const wishlist = useWishlist()
  // Null until there is a position. The header then shows 'Nairobi', which is text only: it sets
  // no position and filters nothing.
  const { placeName } = useShopperLocation()
  // `contents` takes away the header's own box on phones, so the top rows stick within the
  // layout's outer element. With the box in place they would leave the screen as soon as the
  // header's end scrolled past.
  return (
    // On phones only the top rows stay in view; the categories scroll away with the page.
    <header className="sticky top-0 z-30 bg-surface max-md:contents">
      <div className={cn(HEADER_ROWS, 'top-0 z-30 bg-surface max-md:sticky')}>
        <ShopBrand />
        <p className="flex items-center gap-1.5 text-xs leading-tight max-lg:hidden">
          <MapPin aria-hidden="true" className="size-4 text-ink-faint" />
          <span className="text-ink-faint">
            Deliver to <span className="block font-medium text-ink">{placeName ?? 'Nairobi'}</span>
          </span>
        </p>
        <SearchAutocomplete className="max-md:order-last max-md:w-full md:flex-1" />
        <div className="-mr-2.5 ml-auto flex">
          <button type="button" className={ACTION} onClick={wishlist.toggleWishlist}>
            <Heart aria-hidden="true" />
            <span className={LABEL}>Wishlist</span>
            <Count count={wishlist.totalItems} className="bg-danger" />
          </button>
          <button type="button" className={ACTION} onClick={cart.toggleCart}>
            <ShoppingBag aria-hidden="true" />
            <span className={LABEL}>Cart</span>
            <Count count={cart.totalItems} className="bg-brand-600" />
          </button>
          <Link to="/account" className={ACTION}>
            <User aria-hidden="true" />
            <span className={LABEL}>Account</span>
          </Link>
        </div>
      </div>
      <CategoryNavigation />
    </header>
  )
}
