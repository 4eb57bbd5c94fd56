/*
 * Draws the foot of the storefront: a block about the shop and how to reach it, then a column of
 * links for each entry of `columns`. Two of those columns are fixed in `COLUMNS`; the one for
 * categories is built on each render from the groups `useCategoryGroups` finds in stock. The block
 * takes two of the five grid tracks on wide screens and the three columns take one each, so a
 * fourth column would wrap to a new row.
 */
import { Link } from 'react-router'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { settings } from '@/foundation/runtime/settings'
import { asSentence } from '@/foundation/text/words'
import { cn } from '@/ui/cn'
import { ShopBrand } from './shop-brand'
import { PAGE_WIDTH } from './shop-styles'
import { useCategoryGroups } from './use-category-groups'
import { useShopName } from './use-shop-title'
import { useSupportAddress } from './use-support-address'

/**
 * Each key is a column's heading and also names its `nav` for screen readers. The path doubles as
 * the React key of its link, so it must not occur twice in one column.
 */
const COLUMNS: Record<string, [label: string, path: string][]> = {
  Shop: [
    ['All Products', '/products'],
    ['Newest First', '/products?sort=newest'],
    ['Shops', '/stores'],
  ],
  'Your account': [
    ['Orders', '/account?tab=orders'],
    ['Saved items', '/wishlist'],
    ['Shopping bag', '/cart'],
  ],
}

export function StorefrontFooter() {
  const name = useShopName()
  // Without a tagline its paragraph is left out.
  const { storefront_tagline: tagline } = useDeploymentConfig().branding
  const support = useSupportAddress()
  // `Shop` is taken out so that the categories can go between it and the rest. Renaming the key in
  // `COLUMNS` would leave an empty Shop column here and move its links to the end.
  const { Shop: shop = [], ...others } = COLUMNS
  // Insertion order is the order on screen: Shop, Categories, Your account. The groups number five
  // at most, so with 'All Categories' that column has one to six links; the one is what shows
  // until the categories have loaded.
  const columns = {
    Shop: shop,
    Categories: [
      ...useCategoryGroups().map(({ name, slug }): [string, string] => [name, `/category/${slug}`]),
      ['All Categories', '/categories'] as [string, string],
    ],
    ...others,
  }
  return (
    <footer className="border-line border-t bg-canvas">
      <div className={cn(PAGE_WIDTH, 'grid grid-cols-2 gap-8 py-12 md:grid-cols-5')}>
        <div className="col-span-2">
          <ShopBrand />
          {tagline && <p className="mt-3 text-ink-soft">{tagline}</p>}
          <p className="mt-3 text-ink-soft">
            {settings.companyLegalName
              ? `${asSentence(`${name} is run by ${settings.companyLegalName}`)} `
              : ''}
            Each store sells its own goods: for a return, open your order or write to the store you bought
            from. Its address is on its page. For anything else, write to us.
          </p>
          <a
            href={`mailto:${support}`}
            className="focus-ring tap-height mt-1 flex w-fit items-center rounded-md underline"
          >
            {support}
          </a>
          <a
            href={`${settings.legalOrigin}/privacy`}
            className="focus-ring tap-height flex w-fit items-center rounded-md underline"
          >
            Privacy Policy
          </a>
          <p className="mt-3 text-ink-faint">
            © {new Date().getFullYear()} {name}
          </p>
        </div>
        {Object.entries(columns).map(([title, links]) => (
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
