/*
 * Holds the operator sidebar as plain data: the entries with their conditions, the groups that
 * gather them by path, and the paths pinned on top. arrangeNavigation filters the entries by
 * capability and flags, takes out the pinned ones and sorts the rest into groups. navItemAt reads
 * the same entries to find what a path requires, so a change to an entry affects access as well as
 * the menu. The three lists are tied together only by equal path strings.
 */
import {
  Activity,
  Bug,
  Building2,
  ClipboardList,
  Code,
  Factory,
  FileText,
  Globe,
  Inbox,
  KeyRound,
  Layers,
  LayoutDashboard,
  LifeBuoy,
  ListChecks,
  type LucideIcon,
  Mail,
  Megaphone,
  MessagesSquare,
  Package,
  Palette,
  Percent,
  Repeat,
  Scale,
  ScrollText,
  Server,
  ShieldCheck,
  ShoppingCart,
  Sparkles,
  Store,
  Truck,
  Users,
  Wallet,
  Workflow,
} from 'lucide-react'
import type { OperatorCapability } from '../capabilities'

/**
 * Each entry carries exactly one of always, flagOn, flagOff and brellixOnly. An entry with none of
 * them would never be offered, though its path would still be matched. Combining them is
 * misleading: always wins for the sidebar, yet requiredFlag would still return the flag for the
 * page.
 */
export interface OperatorNavItem {
  /**
   * Must be in lower case, because navItemAt lowers the visited path but not this one. It also
   * covers the paths below it, and the longest match wins: "/super/quarro/users/x" finds Quarro
   * Users and not Quarro.
   */
  to: string
  label: string
  icon: LucideIcon
  /** Needed both to see the entry and to open its path. */
  capability?: OperatorCapability
  /**
   * Skips the flags only; the capability is still needed.
   */
  always?: true
  /**
   * The flag must be on both for the entry to show and for its page to open.
   */
  flagOn?: string
  /**
   * Hides the entry while the flag is on, unless an agency has applied. That exception holds for
   * any flag named here. The page's own requirements don't include it.
   */
  flagOff?: string
  /** Shown only where the deployment exposes its health metrics. */
  brellixOnly?: true
}

/**
 * A heading appears only if at least two of its entries are left. With one, that entry stands
 * alone as a link and this label and icon go unused; with none, nothing shows.
 */
export interface OperatorNavGroup {
  label: string
  icon: LucideIcon
  /**
   * The order here is the order inside the group, whatever the order of the entries. A path must
   * equal an entry's path exactly, or it adds nothing, and a path listed in two groups would show
   * in both.
   */
  childPaths: string[]
}

/**
 * Works in both directions: as flagOn it brings in pages such as Storefront and Listing Reviews,
 * and as flagOff it hides Agencies and Agency Applications.
 */
const MARKETPLACE = 'storefront.marketplace_enabled'
/**
 * The Quarro entries share this flag and one capability, so their group appears or disappears as a
 * whole.
 */
const QUARRO = 'quarro.enabled'

/** The sidebar's entries, and at once the guard's capability map. */
export const OPERATOR_NAV_ITEMS: OperatorNavItem[] = [
  { to: '/super', label: 'Dashboard', icon: LayoutDashboard, always: true },
  { to: '/super/merchants', label: 'Merchants', icon: Store, always: true, capability: 'merchant_admin' },
  { to: '/super/support', label: 'Support', icon: LifeBuoy, always: true, capability: 'support_desk' },
  {
    to: '/super/agencies',
    label: 'Agencies',
    icon: Building2,
    flagOff: MARKETPLACE,
    capability: 'agency_admin',
  },
  {
    to: '/super/agency-applications',
    label: 'Agency Applications',
    icon: ClipboardList,
    flagOff: MARKETPLACE,
    capability: 'agency_admin',
  },
  { to: '/super/quarro', label: 'Quarro', icon: Sparkles, flagOn: QUARRO, capability: 'quarro_admin' },
  {
    to: '/super/quarro/workspaces',
    label: 'Quarro Workspaces',
    icon: Layers,
    flagOn: QUARRO,
    capability: 'quarro_admin',
  },
  {
    to: '/super/quarro/users',
    label: 'Quarro Users',
    icon: Users,
    flagOn: QUARRO,
    capability: 'quarro_admin',
  },
  {
    to: '/super/quarro/automations',
    label: 'Quarro Automations',
    icon: Workflow,
    flagOn: QUARRO,
    capability: 'quarro_admin',
  },
  {
    to: '/super/quarro/storefront-health',
    label: 'Storefront Health',
    icon: Activity,
    flagOn: QUARRO,
    capability: 'quarro_admin',
  },
  {
    to: '/super/quarro/agencies',
    label: 'Quarro Agencies',
    icon: Building2,
    flagOn: QUARRO,
    capability: 'quarro_admin',
  },
  { to: '/super/products', label: 'Products', icon: Package, always: true, capability: 'catalog_admin' },
  { to: '/super/orders', label: 'Orders', icon: ShoppingCart, always: true, capability: 'catalog_admin' },
  { to: '/super/customers', label: 'Customers', icon: Users, always: true, capability: 'catalog_admin' },
  { to: '/super/broadcasts', label: 'Messages', icon: Megaphone, always: true, capability: 'broadcasts' },
  { to: '/super/contact', label: 'Contact', icon: Inbox, always: true, capability: 'broadcasts' },
  {
    to: '/super/commissions',
    label: 'Commission Rules',
    icon: Percent,
    flagOn: 'pricing.commission_enabled',
    capability: 'money_movement',
  },
  {
    to: '/super/payouts',
    label: 'Payouts',
    icon: Wallet,
    flagOn: 'payouts.operator_managed',
    capability: 'money_movement',
  },
  {
    to: '/super/fulfillment',
    label: 'Fulfillment',
    icon: Truck,
    always: true,
    capability: 'money_movement',
  },
  {
    to: '/super/disputes',
    label: 'Disputes',
    icon: Scale,
    always: true,
    capability: 'money_movement',
  },
  {
    to: '/super/applications',
    label: 'Applications',
    icon: ClipboardList,
    always: true,
    capability: 'merchant_admin',
  },
  {
    to: '/super/b2b-conversions',
    label: 'Wholesale Conversions',
    icon: Repeat,
    always: true,
    capability: 'agency_admin',
  },
  {
    to: '/super/supplier-applications',
    label: 'Supplier Applications',
    icon: ClipboardList,
    always: true,
    capability: 'merchant_admin',
  },
  {
    to: '/super/sourcing-suppliers',
    label: 'Sourcing Suppliers',
    icon: Factory,
    always: true,
    capability: 'merchant_admin',
  },
  {
    to: '/super/supplier-invitations',
    label: 'Supplier Invitations',
    icon: Mail,
    always: true,
    capability: 'merchant_admin',
  },
  {
    to: '/super/onboarding-templates',
    label: 'Onboarding Templates',
    icon: FileText,
    flagOn: MARKETPLACE,
    capability: 'merchant_admin',
  },
  {
    to: '/super/listing-reviews',
    label: 'Listing Reviews',
    icon: ListChecks,
    flagOn: MARKETPLACE,
    capability: 'merchant_admin',
  },
  {
    to: '/super/storefront',
    label: 'Storefront',
    icon: Globe,
    flagOn: MARKETPLACE,
    capability: 'platform_config',
  },
  {
    to: '/super/operator-keys',
    label: 'Operator Keys',
    icon: KeyRound,
    flagOn: MARKETPLACE,
    capability: 'platform_config',
  },
  {
    to: '/super/branding',
    label: 'Branding',
    icon: Palette,
    flagOn: 'branding.operator_customizable',
    capability: 'platform_config',
  },
  {
    to: '/super/advertisements',
    label: 'Advertisements',
    icon: Megaphone,
    flagOn: 'advertising.enabled',
    capability: 'catalog_admin',
  },
  {
    to: '/super/marketplace-merchandising',
    label: 'Merchandising',
    icon: Layers,
    flagOn: MARKETPLACE,
    capability: 'catalog_admin',
  },
  {
    to: '/super/marketplace-custom-fields',
    label: 'Seller Fields',
    icon: FileText,
    flagOn: MARKETPLACE,
    capability: 'catalog_admin',
  },
  {
    to: '/super/messaging-moderation',
    label: 'Messaging Moderation',
    icon: MessagesSquare,
    flagOn: MARKETPLACE,
    capability: 'support_desk',
  },
  {
    to: '/super/infra',
    label: 'Infrastructure',
    icon: Server,
    brellixOnly: true,
    capability: 'observability',
  },
  { to: '/super/error-logs', label: 'Error Logs', icon: Bug, brellixOnly: true, capability: 'observability' },
  {
    to: '/super/developer-apps',
    label: 'Developer Apps',
    icon: Code,
    always: true,
    capability: 'platform_config',
  },
  {
    to: '/super/admins',
    label: 'Super Admins',
    icon: ShieldCheck,
    always: true,
    capability: 'operator_admin',
  },
  { to: '/super/audit', label: 'Audit Log', icon: ScrollText, always: true, capability: 'observability' },
]

/**
 * Groups show in this order, and those reduced to a link keep it too, after the ungrouped entries.
 * With the marketplace flag off, for example, Merchants loses its two flagged pages and its pinned
 * one, so Applications becomes a plain link. An entry that no group lists, such as Support, is
 * still shown, among the loose links.
 */
export const OPERATOR_NAV_GROUPS: OperatorNavGroup[] = [
  {
    label: 'Merchants',
    icon: Store,
    childPaths: [
      '/super/merchants',
      '/super/applications',
      '/super/onboarding-templates',
      '/super/listing-reviews',
    ],
  },
  {
    label: 'Agencies',
    icon: Building2,
    childPaths: ['/super/agencies', '/super/agency-applications', '/super/b2b-conversions'],
  },
  {
    label: 'Suppliers',
    icon: Factory,
    childPaths: ['/super/supplier-applications', '/super/sourcing-suppliers', '/super/supplier-invitations'],
  },
  { label: 'Catalog', icon: Package, childPaths: ['/super/products', '/super/orders', '/super/customers'] },
  { label: 'Money', icon: Wallet, childPaths: ['/super/commissions', '/super/payouts', '/super/disputes'] },
  {
    label: 'Marketplace',
    icon: Globe,
    childPaths: [
      '/super/storefront',
      '/super/marketplace-merchandising',
      '/super/marketplace-custom-fields',
      '/super/fulfillment',
      '/super/advertisements',
      '/super/branding',
      '/super/messaging-moderation',
      '/super/operator-keys',
    ],
  },
  {
    label: 'Quarro',
    icon: Sparkles,
    childPaths: [
      '/super/quarro',
      '/super/quarro/workspaces',
      '/super/quarro/users',
      '/super/quarro/automations',
      '/super/quarro/storefront-health',
      '/super/quarro/agencies',
    ],
  },
  {
    label: 'Platform',
    icon: Server,
    childPaths: ['/super/infra', '/super/error-logs', '/super/developer-apps'],
  },
  { label: 'Access', icon: ShieldCheck, childPaths: ['/super/admins', '/super/audit'] },
  { label: 'Messages', icon: Megaphone, childPaths: ['/super/broadcasts', '/super/contact'] },
]

/**
 * Pinned entries are removed before the groups are filled, so Merchants isn't repeated in its
 * group. They still need their capability, and they show in the order of the entries, not of this
 * list.
 */
export const OPERATOR_PINNED_PATHS = ['/super', '/super/merchants']
