/*
 * Stands in for a back office area without a page and offers shortcuts to work that can be done
 * now. A fixed list of shortcuts is filtered twice, by the user's permissions and by the menu that
 * useMenu composed for this store, and what remains is drawn as cards. The heading comes from the
 * address, so one component can serve many areas.
 */
import { ChevronRight, CreditCard, History, Package, Printer, ShoppingCart, Tags } from 'lucide-react'
import { Link, useLocation } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { getRouteSectionLabel } from '@/foundation/deployment/document-title'
import { isWithin, menuPath } from '@/shared/navigation/nav-path'
import { PageHeader } from '@/ui/page-header'
import type { NavItem } from './navigation'
import { useMenu } from './use-menu'

/**
 * The cards keep this order, whatever order the menu has. Each path also serves as the React key,
 * so it may appear once. A path has to lie within an entry of the menu, or its card is never
 * shown.
 */
const WAYS_ON: (NavItem & { text: string })[] = [
  {
    name: 'Make a sale',
    text: 'Scan or search, then take payment.',
    to: '/sales/new',
    icon: ShoppingCart,
    permission: PERMISSIONS.CREATE_SALES,
  },
  {
    name: 'Look up a sale',
    text: 'Past sales and their receipts.',
    to: '/sales/history',
    icon: History,
    permission: PERMISSIONS.VIEW_SALES,
  },
  {
    name: 'Products and stock',
    text: 'What you sell, and how much is left.',
    to: '/inventory',
    icon: Package,
    permission: PERMISSIONS.VIEW_INVENTORY,
  },
  {
    name: 'Arrange the catalogue',
    text: 'Categories and their subcategories.',
    to: '/categories',
    icon: Tags,
    permission: PERMISSIONS.MANAGE_INVENTORY,
  },
  {
    name: 'Ways to pay',
    text: 'Cash, cards and mobile money.',
    to: '/settings/payment',
    icon: CreditCard,
    permission: PERMISSIONS.VIEW_SETTINGS,
  },
  {
    name: 'Receipts',
    text: 'The printer, and what it prints.',
    to: '/settings/printer',
    icon: Printer,
    permission: PERMISSIONS.VIEW_SETTINGS,
  },
]

/** An area of the back office that has no page yet. It leads to the work that the user can do. */
export default function AreaToComePage() {
  // The path gives the title: menuPath reduces it first, then getRouteSectionLabel finds the
  // label.
  const { pathname } = useLocation()
  const { hasPermission } = usePermissions()
  // Links and groups are both needed, because an entry can stand in either: with a single visible
  // entry a group dissolves into a plain link.
  const { links, groups } = useMenu()
  // What a wholesale store or an agency leaves out of the menu isn't offered here either.
  const offered = [...links, ...groups.flatMap((group) => group.links)]
  // Paths are compared with isWithin and not for equality, since /sales/new or /settings/printer
  // are no menu entries themselves and have to be found through /sales and /settings. Holding the
  // permission isn't enough: where the menu lacks the area, the card goes too.
  const ways = WAYS_ON.filter(
    ({ to, permission }) => hasPermission(permission) && offered.some((link) => isWithin(to, link.to)),
  )
  // With no ways left, the description drops its second sentence, so it doesn't announce an empty
  // list.
  return (
    <div className="@container max-w-6xl">
      <PageHeader
        title={getRouteSectionLabel(menuPath(pathname), '', 'Dashboard')}
        description={`This page isn't available yet.${ways.length > 0 ? ' Here is what you can do now.' : ''}`}
      />
      <ul className="mt-6 grid gap-3 @xl:grid-cols-2 @5xl:grid-cols-3">
        {ways.map(({ name, text, to, icon: Icon }) => (
          <li key={to}>
            <Link
              to={to}
              className="focus-ring group flex h-full items-center gap-4 rounded-xl border border-line bg-surface p-4 transition-colors hover:border-line-strong"
            >
              <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-brand-50 text-brand-700">
                <Icon aria-hidden="true" className="size-5 stroke-[1.75]" />
              </span>
              <span className="min-w-0 flex-1">
                <span className="block font-medium text-ink">{name}</span>
                <span className="block text-ink-soft">{text}</span>
              </span>
              <ChevronRight
                aria-hidden="true"
                className="size-4 shrink-0 text-ink-faint group-hover:text-ink"
              />
            </Link>
          </li>
        ))}
      </ul>
    </div>
  )
}
