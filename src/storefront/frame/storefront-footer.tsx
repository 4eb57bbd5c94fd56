import { Link } from 'react-router'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { cn } from '@/ui/cn'
import { MARKETPLACE_CATEGORY_GROUPS } from './category-groups'
import { ShopBrand } from './shop-brand'
import { PAGE_WIDTH } from './shop-styles'
import { useShopName } from './use-shop-title'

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
  const name = useShopName()
  const { storefront_tagline: tagline, support_email: support } = useDeploymentConfig().branding
  return (
    <footer className="border-line border-t bg-canvas">
      <div className={cn(PAGE_WIDTH, 'grid grid-cols-2 gap-8 py-12 md:grid-cols-5')}>
        <div className="col-span-2">
          <ShopBrand />
          {tagline && <p className="mt-3 text-ink-soft">{tagline}</p>}
          {support && (
            <a
              href={`mailto:${support}`}
              className="focus-ring tap-height mt-1 flex w-fit items-center rounded-md underline"
            >
              {support}
            </a>
          )}
          <p className="mt-3 text-ink-faint">
            © {new Date().getFullYear()} {name}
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
