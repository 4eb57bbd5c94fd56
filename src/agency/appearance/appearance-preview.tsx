/*
 * Draws a static sample of the merchant admin in a given look, with made-up figures and orders.
 * Palette colours become CSS variables on the root, which the brand classes inside pick up, while
 * density settings pass through small helpers into inline sizes. The menu is filtered and ordered
 * by the look's navigation settings. Nothing is fetched or stored, so the same look and name give
 * the same picture.
 */
import {
  ChartColumn,
  Globe,
  LayoutDashboard,
  Package,
  Receipt,
  Settings,
  ShoppingCart,
  Users,
} from 'lucide-react'
import { type AppearanceOverrides, hexToRgbTriplet } from '@/foundation/deployment/branding'
import { cn } from '@/ui/cn'

/**
 * Looked up by the look's shadow name. A name that is not listed here falls back to `sm`.
 */
const PREVIEW_SHADOWS = new Map([
  ['none', 'none'],
  ['sm', '0 1px 2px 0 rgb(0 0 0 / 0.05)'],
  ['md', '0 4px 6px -1px rgb(0 0 0 / 0.1)'],
  ['lg', '0 10px 15px -3px rgb(0 0 0 / 0.1)'],
])

/**
 * The paths are what a look's `hidden` and `order` lists are matched against, so a changed path
 * here would silently stop matching. The order of this list is the default menu order.
 */
const PREVIEW_NAV_ITEMS = [
  { path: '/dashboard', name: 'Dashboard', Icon: LayoutDashboard },
  { path: '/sales', name: 'Sales', Icon: ShoppingCart },
  { path: '/orders', name: 'Orders', Icon: Receipt },
  { path: '/inventory', name: 'Inventory', Icon: Package },
  { path: '/ecommerce', name: 'E-commerce', Icon: Globe },
  { path: '/customers', name: 'Customers', Icon: Users },
  { path: '/reports', name: 'Reports', Icon: ChartColumn },
  { path: '/settings', name: 'Settings', Icon: Settings },
]

/**
 * Sample figures, shown in this order; the labels also serve as keys.
 */
const STATS = { Revenue: '$12,480', Orders: '318', Customers: '1,204' }
/**
 * The numbers serve as React keys, so they have to differ.
 */
const ORDERS = [
  { number: '#1042', customer: 'Alex Sample', status: 'Paid' },
  { number: '#1041', customer: 'Sam Example', status: 'Fulfilled' },
]

/**
 * Paths missing from `order` share the place after the last listed one, and the stable sort keeps
 * them in their default order. With order ['/orders', '/sales'], Orders gets 0, Sales 1 and the
 * rest 2, so the menu runs Orders, Sales, Dashboard, Inventory and so on. The filter returns a new
 * array, so sorting leaves the shared list alone. The caller highlights whichever item ends up
 * first.
 */
function menuOf({ hidden = [], order = [] }: AppearanceOverrides['nav'] = {}) {
  const place = (path: string) => (order.includes(path) ? order.indexOf(path) : order.length)
  return PREVIEW_NAV_ITEMS.filter(({ path }) => !hidden.includes(path)).sort(
    (a, b) => place(a.path) - place(b.path),
  )
}

/** A mock admin. Its root sets all shades, so that neither it nor the page around it takes the other's colours. */
export function AppearancePreview({ look, brandName }: { look: AppearanceOverrides; brandName: string }) {
  // Each default applies on its own, so a look that sets only the radius keeps normal type,
  // spacing and shadow.
  const { radius = 8, font_scale = 1, spacing = 1, shadow = 'sm' } = look.density ?? {}
  // Scales padding and gaps to whole pixels and joins them for a CSS shorthand. With spacing 1.5,
  // space(7, 10) turns 10.5 and 15 into "11px 15px".
  const space = (...sizes: number[]) => sizes.map((size) => `${Math.round(size * spacing)}px`).join(' ')
  // Keeps two decimals, because rounding type to whole pixels would hide small changes of scale:
  // 13 at 1.1 gives "14.30px", which would otherwise look the same as 14.
  const font = (size: number) => `${(size * font_scale).toFixed(2)}px`
  // Shared by the button, the figures and the table, so corners and shadow change together. React
  // adds px to the plain number.
  const raised = { borderRadius: radius, boxShadow: PREVIEW_SHADOWS.get(shadow) ?? PREVIEW_SHADOWS.get('sm') }
  // One variable for each shade the palette has. Without a palette the list is empty and the
  // root's class alone decides the colours.
  const shades = Object.entries(look.palette ?? {}).map(([shade, colour]) => [
    `--brand-${shade}`,
    hexToRgbTriplet(colour),
  ])
  // The image role and its label make assistive technology announce one picture instead of reading
  // out sample orders as if they were real. The fixed minimum width keeps the desktop layout, and
  // small screens shrink it by zoom.
  return (
    <div
      role="img"
      aria-label={`A sample admin of ${brandName} in this look`}
      className="standard-brand flex min-h-[420px] min-w-[40rem] max-sm:[zoom:0.44] overflow-hidden rounded-lg border border-line text-ink"
      style={Object.fromEntries(shades)}
    >
      <div className="w-52 shrink-0 border-line border-r bg-surface" style={{ padding: space(12) }}>
        <div
          className="flex items-center gap-2 font-semibold"
          style={{ paddingBottom: space(16), fontSize: font(14) }}
        >
          <span
            className="size-[28px] shrink-0 bg-brand-500"
            style={{ borderRadius: Math.min(radius, 10) }}
          />
          <span className="truncate">{brandName}</span>
        </div>
        {menuOf(look.nav).map(({ path, name, Icon }, at) => (
          <div
            key={path}
            className={cn(
              'flex items-center gap-[8px]',
              at ? 'text-ink-soft' : 'bg-brand-50 font-semibold text-brand-600',
            )}
            style={{ padding: space(7, 10), fontSize: font(13), borderRadius: radius }}
          >
            <Icon className="size-4" />
            {name}
          </div>
        ))}
      </div>
      <div className="min-w-0 flex-1 bg-canvas" style={{ padding: space(20), fontSize: font(13) }}>
        <div className="flex items-start justify-between gap-3" style={{ marginBottom: space(16) }}>
          <div>
            <p className="font-semibold" style={{ fontSize: font(18) }}>
              Dashboard
            </p>
            <p className="text-ink-soft">
              {look.copy?.empty_state || "Here's how the store is doing today."}
            </p>
          </div>
          <span
            className="shrink-0 bg-brand-600 font-semibold text-white"
            style={{ ...raised, padding: space(8, 16) }}
          >
            New order
          </span>
        </div>
        <div className="grid grid-cols-3" style={{ gap: space(12), marginBottom: space(16) }}>
          {Object.entries(STATS).map(([label, value]) => (
            <div
              key={label}
              className="border border-line bg-surface"
              style={{ ...raised, padding: space(14) }}
            >
              <p className="text-ink-soft uppercase" style={{ fontSize: font(10) }}>
                {label}
              </p>
              <p className="font-semibold tabular-nums" style={{ fontSize: font(22) }}>
                {value}
              </p>
            </div>
          ))}
        </div>
        <div className="grid grid-cols-3 border border-line bg-surface" style={raised}>
          {['Order', 'Customer', 'Status'].map((header) => (
            <p
              key={header}
              className="text-ink-soft uppercase"
              style={{ padding: space(10, 16), fontSize: font(10) }}
            >
              {header}
            </p>
          ))}
          {ORDERS.map(({ number, customer, status }) => (
            <div key={number} className="col-span-3 grid grid-cols-3 border-line-soft border-t">
              <p className="font-medium text-brand-600" style={{ padding: space(12, 16) }}>
                {number}
              </p>
              <p style={{ padding: space(12, 16) }}>{customer}</p>
              <p style={{ padding: space(12, 16) }}>
                <span
                  className="rounded-full bg-brand-100 px-[8px] py-[2px] text-brand-800"
                  style={{ fontSize: font(11) }}
                >
                  {status}
                </span>
              </p>
            </div>
          ))}
        </div>
      </div>
    </div>
  )
}
