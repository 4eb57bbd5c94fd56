import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { MARKETPLACE_CATEGORY_GROUPS } from './category-groups'
import { ShopBrand } from './shop-brand'
import { PAGE_WIDTH } from './shop-styles'
import { SHOP_NAME } from './use-shop-title'

const COLUMNS = {
  Shop: [
    ['All Products', '/products'],
    ['Newest First', '/products?sort=newest'],
    ['Shops', '/stores'],
  ],
  Categories: MARKETPLACE_CATEGORY_GROUPS.slice(0, 5).map(
    ({ name, slug }) => [name, `/category/${slug}`] as const,
  ),
  'Your account': [
    ['Orders', '/account?tab=orders'],
    ['Saved items', '/wishlist'],
    ['Shopping bag', '/cart'],
  ],
} as const

export function StorefrontFooter() {
  return (
    <footer className="border-line border-t bg-canvas">
      <div className={cn(PAGE_WIDTH, 'grid grid-cols-2 gap-8 py-12 md:grid-cols-5')}>
        <div className="col-span-2">
          <ShopBrand />
          <p className="mt-3 text-ink-faint">
            © {new Date().getFullYear()} {SHOP_NAME}
          </p>
        </div>
        {Object.entries(COLUMNS).map(([title, links]) => (
          <nav key={title} aria-label={`Footer: ${title}`}>
            <h2 className="mb-2 font-semibold">{title}</h2>
            {links.map(([label, to]) => (
              <Link
                key={to}
                to={to}
                className="focus-ring tap-height flex w-fit items-center rounded-md py-1.5 text-ink-soft hover:text-ink"
              >
                {label}
              </Link>
            ))}
          </nav>
        ))}
      </div>
    </footer>
  )
}
