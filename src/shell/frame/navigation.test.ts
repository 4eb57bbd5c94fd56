/*
 * Checks which entries composeMenu shows, in what order and under which group, for different
 * stores and people. menuOf fills in a complete context for an owner of a plain retail store, lets
 * a test override parts of it, and turns the result into strings that are easy to compare. The
 * last test leaves the menu aside and checks that the landing pages agree with the permissions of
 * the pages.
 */
import { expect, test } from 'vitest'
import { DEPLOYMENT_MODE_DEFAULTS } from '@/foundation/deployment/deployment-flags'
import { LANDINGS } from '@/shared/navigation/landing'
import { BACK_OFFICE_PAGES, permissionOfPage } from '../pages'
import { composeMenu, type MenuContext } from './navigation'

/**
 * Replaces the standard flags as a whole. The menu shows advertising when marketplaceEnabled is
 * true as well, so the tests set both.
 */
const MARKETPLACE = { 'storefront.marketplace_enabled': true, 'advertising.enabled': true }

/** The menu in words: its links, then each group with the names in it. */
function menuOf({ permissions = ['all'], ...context }: Partial<MenuContext> & { permissions?: string[] }) {
  // The context is spread last, so what a test passes wins over these defaults.
  const { links, groups } = composeMenu({
    b2b: false,
    wholesaleOnly: false,
    flags: DEPLOYMENT_MODE_DEFAULTS.standard,
    isOwner: true,
    marketplaceEnabled: false,
    hasPayouts: false,
    hiddenProviders: [],
    // A path without a permission becomes '', which none of the lists here contain, so it counts
    // as closed unless 'all' is given.
    mayOpen: (to) => permissions.includes('all') || permissions.includes(permissionOfPage(to) ?? ''),
    ...context,
  })
  const names = (list: readonly { name: string }[]) => list.map(({ name }) => name).join(', ')
  return {
    links: names(links),
    groups: groups.map((group) => `${group.name}: ${names(group.links)}`),
    // Searches the groups alone: an entry that stands as a plain link yields an empty string.
    tabs: (to: string) =>
      names(groups.flatMap((group) => group.links).find((link) => link.to === to)?.tabs ?? []),
  }
}

// Dashboard is the one plain link, because the other entries belong to a group with at least two
// visible members. Wholesale is absent, as none of its entries exist without b2b.
test('an owner finds everything under its subject', () => {
  const menu = menuOf({})
  expect(menu.links).toBe('Dashboard')
  expect(menu.groups).toEqual([
    'Sales: Sales, Orders, Returns',
    'Inventory: Inventory, Categories, Product Specifications, Pricing & Currency, Procurement',
    'Selling: E-commerce, Shopping, CMS, Recommendations',
    'Customers: Customers, Gift Cards, Marketing',
    'Finance: Accounting, Expenses, Collections',
    'Insights: Reports, Store Analytics, Business Health',
    'Integrations: API Keys, Marketing, Google Ads, Meta Ads, Email & SMS, Tax, Shipping, Accounting, Catalog Sync, Sales Channels, Extensions',
    'Settings: Settings, Users',
  ])
  expect(menu.tabs('/categories')).toBe('Categories, Subcategories')
  expect(menu.tabs('/settings')).toMatch(/^General, Notifications, .* Support, Data Export$/)
  expect(menuOf({ isOwner: false }).tabs('/settings')).toBe(
    'General, Notifications, Payment, Tax, Printer, Workflows, Webhooks, Custom Fields, Support',
  )
})

// A group needs two visible entries: view_sales alone leaves Sales as a link, while view_returns
// beside it brings the group back. Integrations is a group even when it is the only thing that may
// be opened.
test.each([
  [['view_dashboard', 'view_sales'], 'Dashboard, Sales', []],
  [['view_settings'], 'Settings', []],
  [['view_inventory', 'view_customers'], 'Inventory, Customers', []],
  [['view_integrations', 'view_sales', 'view_returns'], '', ['Sales', 'Integrations']],
  [[], '', []],
])('with %j one sees the links "%s" and the groups %j', (permissions, links, groups) => {
  const menu = menuOf({ permissions })
  expect(menu.links).toBe(links)
  // Cuts "Sales: Sales, Returns" down to "Sales", since the members aren't the point here.
  expect(menu.groups.map((group) => group.split(':')[0])).toEqual(groups)
})

test('a store that sells only to other businesses has one flat list without retail', () => {
  // The order is that of the lists in composeMenu: main, wholesale, secondary, bottom. Customers
  // appears under its wholesale label, Buyers.
  const { links, groups } = menuOf({ b2b: true, wholesaleOnly: true })
  expect(groups).toEqual([])
  expect(links).toBe(
    'Dashboard, Orders, Inventory, Categories, Product Specifications, E-commerce, Buyers, Reports, Business Health, RFQs & Quotes, Purchase Orders, Invoices, Price Lists, Buyer Accounts, Approvals, Catalogues, Users, Procurement, Expenses, Collections, Accounting, Marketing, Store Analytics, Integrations, Settings',
  )
})

test('a shop that also sells or buys wholesale keeps its menu and gets a group', () => {
  const { links, groups } = menuOf({ b2b: true })
  const retail = menuOf({})
  const wholesale =
    'Wholesale: RFQs & Quotes, Purchase Orders, Invoices, Price Lists, Buyer Accounts, Approvals, Catalogues'
  expect(links).toBe(retail.links)
  // Wholesale is fourth in the group order, after Sales, Inventory and Selling, hence the cut at
  // 3.
  expect(groups).toEqual([...retail.groups.slice(0, 3), wholesale, ...retail.groups.slice(3)])
})

test('a marketplace offers its advertising, to wholesale stores after their own pages', () => {
  const marketplace = { flags: MARKETPLACE, marketplaceEnabled: true }
  expect(menuOf(marketplace).groups).toContain(
    'Customers: Customers, Gift Cards, Marketing, Advertisements, Marketplace Promos',
  )
  const { links } = menuOf({ ...marketplace, b2b: true, wholesaleOnly: true })
  expect(links).toMatch(
    /Business Health, RFQs & Quotes, .*, Catalogues, Advertisements, Marketplace Promos, Users/,
  )
})

test("an agency hides entries and puts others first, but not the menu's end", () => {
  // Hiding /settings has no effect, because the bottom entries bypass the agency's appearance.
  // Reports and Inventory get ranks 0 and 1, and the rest follow in their usual order.
  const appearance = { hidden: ['/dashboard', '/settings'], order: ['/reports', '/inventory'] }
  expect(menuOf({ appearance }).links).toBe('')
  const { links } = menuOf({ appearance, b2b: true, wholesaleOnly: true })
  expect(links).toMatch(/^Reports, Inventory, Orders, .*Settings$/)
})

test("a client of an agency isn't shown the integrations that it doesn't offer", () => {
  // The first two take Google Ads and Accounting away. The third leaves Sales Channels in place.
  const hiddenProviders = ['google_ads', 'quickbooks', 'google_channel']
  expect(menuOf({ hiddenProviders }).groups).toContain(
    'Integrations: API Keys, Marketing, Meta Ads, Email & SMS, Tax, Shipping, Catalog Sync, Sales Channels, Extensions',
  )
})

test('whoever may open a page begins at one that they may open', () => {
  // Collects the permissions that pages ask for. The set tests each of them once, and pages
  // without one are passed over below.
  const permissions = BACK_OFFICE_PAGES.flatMap((page) => [page.permission, page.topLevelPermission])
  for (const permission of new Set(permissions)) {
    if (permission)
      expect([permission, permissionOfPage(LANDINGS[permission] ?? '')]).toEqual([permission, permission])
  }
})
