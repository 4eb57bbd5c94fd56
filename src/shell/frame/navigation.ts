/*
 * Holds the entries of the back office menu and composes from them the menu that one person sees
 * in one store. composeMenu adapts the lists to the kind of store and the agency's appearance,
 * adds wholesale and advertising entries, and drops what the person may not open. A store that
 * sells only to other businesses gets the result as a flat list; for others it is gathered into
 * groups, and what fits no group stays a link. Paths tie the tables together: groups, tabs,
 * appearance and permission checks all find an entry by its path.
 */
import {
  BadgeCheck,
  BadgePercent,
  Blocks,
  BookOpen,
  Building2,
  ChartColumn,
  ChartLine,
  ClipboardCheck,
  ClipboardList,
  Coins,
  FileText,
  Gift,
  HandCoins,
  HeartPulse,
  Landmark,
  LayoutDashboard,
  type LucideIcon,
  Megaphone,
  Package,
  PanelsTopLeft,
  ReceiptText,
  Settings,
  ShoppingCart,
  Sparkles,
  Store,
  Tags,
  Truck,
  Undo2,
  UserCog,
  Users,
} from 'lucide-react'
import type { AppearanceOverrides } from '@/foundation/deployment/branding'
import type { DeploymentFlags } from '@/foundation/deployment/deployment-flags'
import { isSectionOffered } from '@/services/integrations/offered-sections'
import type { NavGroupLink, NavTab } from '@/shared/navigation/nav-group'
import { type SettingsContext, settingsTabs } from '@/shared/navigation/settings-sections'

/**
 * The path in `to` identifies an entry. Whoever changes it has to change it in NAV_GROUPS and
 * NAV_SUB_TABS too, or the entry falls out of its group or loses its tabs.
 */
export interface NavItem {
  name: string
  to: string
  icon: LucideIcon
  /** Left out of the menu of a store that sells only to other businesses. */
  retailOnly?: boolean
  /** The name that it has there. */
  wholesaleLabel?: string
}

/**
 * The order of childPaths is the order inside the group, whatever order the entry lists have.
 */
export interface NavGroupDef {
  name: string
  icon: LucideIcon
  childPaths: readonly string[]
}

/**
 * The order here shows in the flat menu. An entry whose path is in no group isn't lost: it becomes
 * a plain link.
 */
const MAIN_NAV_ITEMS: NavItem[] = [
  { name: 'Dashboard', to: '/dashboard', icon: LayoutDashboard },
  { name: 'Sales', to: '/sales', icon: ShoppingCart, retailOnly: true },
  { name: 'Orders', to: '/orders', icon: ClipboardList },
  { name: 'Inventory', to: '/inventory', icon: Package },
  { name: 'Categories', to: '/categories', icon: Tags },
  {
    name: 'Product Specifications',
    to: '/product-specifications',
    icon: FileText,
  },
  { name: 'E-commerce', to: '/ecommerce', icon: Store },
  {
    name: 'Shopping',
    to: '/shopping',
    icon: ShoppingCart,
    retailOnly: true,
  },
  {
    name: 'Recommendations',
    to: '/recommendations',
    icon: Sparkles,
    retailOnly: true,
  },
  {
    name: 'Customers',
    to: '/customers',
    icon: Users,
    wholesaleLabel: 'Buyers',
  },
  { name: 'Reports', to: '/reports', icon: ChartColumn },
  { name: 'Business Health', to: '/business-health', icon: HeartPulse },
]

/**
 * Added as they are, so an agency's hidden and order lists don't reach them. The Wholesale group
 * takes its paths from here, so a new entry joins it by itself.
 */
const B2B_NAV_ITEMS: NavItem[] = [
  { name: 'RFQs & Quotes', to: '/b2b/quotes', icon: FileText },
  { name: 'Purchase Orders', to: '/b2b/purchase-orders', icon: ClipboardCheck },
  { name: 'Invoices', to: '/b2b/invoices', icon: ReceiptText },
  { name: 'Price Lists', to: '/b2b/price-lists', icon: Tags },
  { name: 'Buyer Accounts', to: '/b2b/buyers', icon: Users },
  { name: 'Approvals', to: '/b2b/approvals', icon: BadgeCheck },
  { name: 'Catalogues', to: '/b2b/catalogs', icon: BookOpen },
]

const ADVERTISING_NAV_ITEMS: NavItem[] = [
  { name: 'Advertisements', to: '/advertisements', icon: Megaphone },
  {
    name: 'Marketplace Promos',
    to: '/marketplace-promos',
    icon: BadgePercent,
  },
]

const SECONDARY_NAV_ITEMS: NavItem[] = [
  { name: 'Users', to: '/users', icon: UserCog },
  { name: 'Procurement', to: '/procurement', icon: Truck },
  { name: 'Gift Cards', to: '/gift-cards', icon: Gift, retailOnly: true },
  { name: 'Expenses', to: '/expenses', icon: Coins },
  { name: 'Collections', to: '/collections', icon: HandCoins },
  { name: 'Returns', to: '/returns', icon: Undo2, retailOnly: true },
  { name: 'CMS', to: '/cms', icon: PanelsTopLeft, retailOnly: true },
  {
    name: 'Pricing & Currency',
    to: '/dynamic-pricing',
    icon: Coins,
    retailOnly: true,
  },
  { name: 'Accounting', to: '/accounting', icon: Landmark },
  { name: 'Marketing', to: '/marketing', icon: Megaphone },
]

/**
 * Also kept from the agency's appearance, which is why Settings stays at the end of a flat menu.
 */
const BOTTOM_NAV_ITEMS: NavItem[] = [
  { name: 'Store Analytics', to: '/analytics', icon: ChartLine },
  { name: 'Integrations', to: '/integrations', icon: Blocks },
  { name: 'Settings', to: '/settings', icon: Settings },
]

/**
 * Paths without a visible entry are passed over, so a group may name pages that some stores lack.
 * Integrations isn't here because its links are sections of one page, which composeMenu adds
 * itself.
 */
const NAV_GROUPS: NavGroupDef[] = [
  { name: 'Sales', icon: ShoppingCart, childPaths: ['/sales', '/orders', '/returns'] },
  {
    name: 'Inventory',
    icon: Package,
    childPaths: ['/inventory', '/categories', '/product-specifications', '/dynamic-pricing', '/procurement'],
  },
  { name: 'Selling', icon: Store, childPaths: ['/ecommerce', '/shopping', '/cms', '/recommendations'] },
  { name: 'Wholesale', icon: Building2, childPaths: B2B_NAV_ITEMS.map(({ to }) => to) },
  {
    name: 'Customers',
    icon: Users,
    childPaths: ['/customers', '/gift-cards', '/marketing', '/advertisements', '/marketplace-promos'],
  },
  { name: 'Finance', icon: Landmark, childPaths: ['/accounting', '/expenses', '/collections'] },
  { name: 'Insights', icon: ChartColumn, childPaths: ['/reports', '/analytics', '/business-health'] },
  { name: 'Settings', icon: Settings, childPaths: ['/settings', '/users'] },
]

/**
 * Has to name every group. indexOf gives -1 for a missing name, which would put that group first.
 */
const NAV_GROUP_ORDER = [
  'Sales',
  'Inventory',
  'Selling',
  'Wholesale',
  'Customers',
  'Finance',
  'Insights',
  'Integrations',
  'Settings',
]

/**
 * These come before the other links when the menu has groups.
 */
const PINNED_NAV_PATHS = ['/dashboard']

/**
 * Turns ids into tab addresses: page '/categories', parameter 'tab' and { subcategories:
 * 'Subcategories' } give /categories?tab=subcategories. The tabs keep the order of the object's
 * keys.
 */
const sections = (page: string, parameter: string, names: Record<string, string>): NavTab[] =>
  Object.entries(names).map(([id, name]) => ({ name, to: `${page}?${parameter}=${id}` }))

/**
 * The keys go into the address and are what isSectionOffered is asked about; the values are the
 * names shown.
 */
const INTEGRATION_SECTIONS = {
  'api-keys': 'API Keys',
  marketing: 'Marketing',
  'google-ads': 'Google Ads',
  'meta-ads': 'Meta Ads',
  notifications: 'Email & SMS',
  tax: 'Tax',
  shipping: 'Shipping',
  accounting: 'Accounting',
  'catalog-sync': 'Catalog Sync',
  'sales-channels': 'Sales Channels',
  extensions: 'Extensions',
}

/**
 * Filters the sections before the addresses are made, and keeps their order.
 */
function integrationLinks({ flags, hiddenProviders }: MenuContext): NavTab[] {
  const offeredSections = Object.entries(INTEGRATION_SECTIONS).filter(([id]) =>
    isSectionOffered(id, flags, hiddenProviders),
  )
  return sections('/integrations', 'section', Object.fromEntries(offeredSections))
}

/**
 * Tabs that are the same for everyone. Those of /settings depend on the context, so tabsOf asks
 * settingsTabs for them.
 */
const NAV_SUB_TABS: Record<string, NavTab[]> = {
  '/ecommerce': sections('/ecommerce', 'section', {
    products: 'Products',
    collections: 'Collections',
    messaging: 'Messages',
    reviews: 'Reviews',
    location: 'Delivery',
    settings: 'Storefront',
  }),
  '/categories': sections('/categories', 'tab', {
    categories: 'Categories',
    subcategories: 'Subcategories',
  }),
}

/** The entries that suit a store which sells only to other businesses. */
const withoutRetail = (items: NavItem[]): NavItem[] =>
  items
    .filter(({ retailOnly }) => !retailOnly)
    .map((item) => ({ ...item, name: item.wholesaleLabel ?? item.name }))

type NavAppearance = AppearanceOverrides['nav']

/** What the agency of this host leaves out of the menu, and what it shows first. */
function applyNavAppearance(items: NavItem[], appearance: NavAppearance): NavItem[] {
  const hidden = appearance?.hidden ?? []
  const order = appearance?.order ?? []
  // With the order ['/reports', '/inventory'] these two rank 0 and 1 and the others 2. Sorting is
  // stable, so equal ranks stay as they were.
  const rank = ({ to }: NavItem) => (order.includes(to) ? order.indexOf(to) : order.length)
  // The filter makes a new array, so sorting it leaves the shared lists untouched.
  return items.filter(({ to }) => !hidden.includes(to)).sort((a, b) => rank(a) - rank(b))
}

/**
 * What the menu depends on. marketplaceEnabled, which appendedItems reads, comes with
 * SettingsContext.
 */
export interface MenuContext extends SettingsContext {
  /** Whether the store has the wholesale pages, to sell or to buy. */
  b2b: boolean
  /** Whether it has no shoppers. */
  wholesaleOnly: boolean
  flags: DeploymentFlags
  /**
   * Asked with the bare path of an entry, without a query.
   */
  mayOpen(to: string): boolean
  /**
   * Without it nothing is hidden and the order stays.
   */
  appearance?: NavAppearance
  /** Those that the store's agency doesn't offer. */
  hiddenProviders: string[]
}

export interface MenuGroup {
  name: string
  icon: LucideIcon
  links: NavGroupLink[]
}

export interface Menu {
  links: NavItem[]
  groups: MenuGroup[]
}

/**
 * Entries that depend on what the store has switched on. Advertising needs the marketplace as well
 * as its own flag, and follows the wholesale entries where both are there.
 */
function appendedItems({ b2b, flags, marketplaceEnabled }: MenuContext): NavItem[] {
  const advertising = marketplaceEnabled && flags['advertising.enabled']
  return [...(b2b ? B2B_NAV_ITEMS : []), ...(advertising ? ADVERTISING_NAV_ITEMS : [])]
}

/** The menu of one person in one store: flat where it sells only to other businesses, else by subject. */
export function composeMenu(context: MenuContext): Menu {
  const { wholesaleOnly, mayOpen, appearance } = context
  // Runs on one list at a time, so an agency's order moves entries within the main or the
  // secondary list, never from one to the other.
  const own = (items: NavItem[]) =>
    applyNavAppearance(wholesaleOnly ? withoutRetail(items) : items, appearance)
  // This sequence is the order of the flat menu. Permissions are applied here, before the
  // grouping, so that groups count just the entries that the person can open.
  const visible = [
    ...own(MAIN_NAV_ITEMS),
    ...appendedItems(context),
    ...own(SECONDARY_NAV_ITEMS),
    ...BOTTOM_NAV_ITEMS,
  ].filter(({ to }) => mayOpen(to))
  if (wholesaleOnly) return { links: visible, groups: [] }

  // Looks entries up by path in the group's order. A path that isn't visible yields an empty
  // array, which flatMap drops.
  const gathered = NAV_GROUPS.map(({ childPaths, ...group }) => ({
    ...group,
    items: childPaths.flatMap((path) => visible.find(({ to }) => to === path) ?? []),
  }))
  const tabsOf = (to: string) => (to === '/settings' ? settingsTabs(context) : NAV_SUB_TABS[to])
  // A group of one would cost a click for nothing: with /sales alone visible, Sales becomes a
  // plain link below.
  const groups: MenuGroup[] = gathered
    .filter(({ items }) => items.length > 1)
    .map(({ name, icon, items }) => ({
      name,
      icon,
      links: items.map((item) => ({ name: item.name, to: item.to, tabs: tabsOf(item.to) })),
    }))
  // Includes the paths of groups that have shrunk to one entry. These are added on their own at
  // the end of the links and would otherwise appear twice.
  const coveredPaths = new Set(NAV_GROUPS.flatMap(({ childPaths }) => childPaths))
  // Added however many sections remain. Covering the path keeps the entry from also standing among
  // the links.
  if (mayOpen('/integrations')) {
    groups.push({ name: 'Integrations', icon: Blocks, links: integrationLinks(context) })
    coveredPaths.add('/integrations')
  }
  const isPinned = ({ to }: NavItem) => PINNED_NAV_PATHS.includes(to)
  // Pinned links first, then those that belong to no group, then the lone members of groups that
  // were too small.
  return {
    links: [
      ...visible.filter(isPinned),
      ...visible.filter((item) => !isPinned(item) && !coveredPaths.has(item.to)),
      ...gathered.flatMap(({ items }) => (items.length === 1 ? items : [])),
    ],
    groups: groups.sort((a, b) => NAV_GROUP_ORDER.indexOf(a.name) - NAV_GROUP_ORDER.indexOf(b.name)),
  }
}
