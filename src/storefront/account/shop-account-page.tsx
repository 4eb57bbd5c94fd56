/*
 * Renders a shopper's account: a greeting with two counters, a menu of tabs and the chosen tab.
 * Control runs from session to profile to content. The page waits until the shopper is known and
 * sends visitors without a user to the login, then Account loads the profile and hands it down.
 * Orders, addresses and the wishlist are read by the parts that show them, so the greeting and
 * menu don't wait for them.
 */
import { useQuery } from '@tanstack/react-query'
import { Heart, LogOut, MapPin, Package, User } from 'lucide-react'
import { Link, Navigate, useLocation } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { PageLoading } from '../frame/page-loading'
import { PAGE_TITLE, PAGE_WIDTH, SECTION_TITLE } from '../frame/shop-styles'
import { useShopTitle } from '../frame/use-shop-title'
import { useWishlist } from '../wishlist/use-wishlist'
import { AddressesTab } from './addresses-tab'
import { orderHistoryQuery } from './orders/order-history-service'
import { OrdersTab } from './orders/orders-tab'
import {
  type MarketplaceCustomer,
  shopperAddressesQuery,
  shopperProfileQuery,
} from './shopper-profile-service'
import { signOutShopper } from './shopper-sign-in'
import { useShopper } from './use-shopper'

/**
 * The values also appear in links such as `/account?tab=orders`, so renaming one breaks those
 * links. A new tab needs its own line in Account's section too, and the menu's five columns on
 * small screens are counted for these four plus "Sign Out".
 */
const TABS = [
  { value: 'overview', label: 'Overview', icon: <User /> },
  { value: 'orders', label: 'Order History', icon: <Package /> },
  { value: 'addresses', label: 'Addresses', icon: <MapPin /> },
  { value: 'wishlist', label: 'Collection', icon: <Heart /> },
] as const

/**
 * Shared by the wait for the session and the wait for the profile, so the shopper sees the same
 * loading state through both.
 */
const LOADING = <PageLoading label="Loading your account" />

/**
 * Neither counter holds up the greeting: an unknown number shows as a dash until its data arrives.
 */
function Greeting({ profile }: { profile: MarketplaceCustomer }) {
  // Undefined while the orders load or if they fail. Only paid orders count, so 5 orders with 3
  // paid show 3, and `??` lets a real 0 through.
  const orders = useQuery(orderHistoryQuery(profile)).data
  // A total of 0 counts as unknown while the wishlist loads or after an error, and shows as a
  // dash. Once it has loaded without an error, 0 is shown as such. A total above 0 shows in either
  // case.
  const saved = useWishlist()
  const counters = [
    {
      label: 'Orders',
      to: '?tab=orders',
      count: orders?.filter((order) => order.isPaid).length ?? '—',
    },
    {
      label: 'Saved',
      to: '/wishlist',
      count: saved.totalItems || (saved.isLoading || saved.error ? '—' : 0),
    },
  ]
  // In each counter the label comes first in the markup, and the reversed column puts the number
  // above it. The link's `after` layer covers the whole card, which makes all of it clickable
  // while the link text stays just the label.
  return (
    <header className="flex flex-wrap items-center gap-x-4 gap-y-5 border-line border-b pb-6 sm:pb-8">
      <div className="grid size-16 shrink-0 place-items-center overflow-hidden rounded-full bg-brand-50 text-brand-600">
        {profile.avatar_url ? (
          <img src={profile.avatar_url} alt="" className="size-full object-cover" />
        ) : (
          <User aria-hidden="true" className="size-7 stroke-[1.5]" />
        )}
      </div>
      <div className="min-w-0 flex-1">
        <h1 className={cn(PAGE_TITLE, 'wrap-anywhere')}>Hello, {profile.full_name.split(' ')[0]}</h1>
        <p className="text-ink-soft">Member since {new Date(profile.created_at).getFullYear()}</p>
      </div>
      <dl className="flex gap-3 max-sm:w-full">
        {counters.map(({ label, to, count }) => (
          <div
            key={label}
            className="relative flex min-w-28 flex-1 flex-col-reverse rounded-xl bg-canvas px-4 py-3"
          >
            <dt className="text-ink-soft text-sm">
              <Link
                to={to}
                className="outline-none after:absolute after:inset-0 after:rounded-xl focus-visible:after:ring-2 focus-visible:after:ring-brand-600"
              >
                {label}
              </Link>
            </dt>
            <dd className="font-semibold text-2xl text-ink tabular-nums">{count}</dd>
          </div>
        ))}
      </dl>
    </header>
  )
}

function OverviewTab({ profile }: { profile: MarketplaceCustomer }) {
  // Stays undefined while the addresses load, if they fail, or if none is the default. The
  // location then reads "—, —".
  const home = useQuery(shopperAddressesQuery(profile.id)).data?.find((address) => address.is_default)
  // The keys serve as labels and as React keys, and their order here is the order on the page.
  // City and country fall back separately, so a missing country gives "Nairobi, —".
  const details = {
    'Full Name': profile.full_name,
    'Email Address': profile.email,
    'Phone Number': profile.phone || '—',
    'Primary Location': `${home?.city || '—'}, ${home?.country || '—'}`,
  }
  return (
    <>
      <h2 className={SECTION_TITLE}>Personal Details</h2>
      <dl className="mt-5 grid gap-6 rounded-xl border border-line p-5 sm:grid-cols-2 sm:p-6">
        {Object.entries(details).map(([label, value]) => (
          <div key={label}>
            <dt className="text-ink-soft text-sm">{label}</dt>
            <dd className="wrap-anywhere mt-1 font-medium text-ink">{value}</dd>
          </div>
        ))}
      </dl>
    </>
  )
}

/**
 * Shows how many items are saved and links to the wishlist page, without listing the items.
 */
function CollectionTab() {
  const { totalItems } = useWishlist()
  return (
    <>
      <div className="flex items-center justify-between gap-3">
        <h2 className={SECTION_TITLE}>Your Collection</h2>
        <Link to="/wishlist" className={buttonStyles()}>
          View Full Page
        </Link>
      </div>
      <div className="mt-5 flex flex-col items-center rounded-xl bg-canvas px-5 py-12 text-center">
        <Heart aria-hidden="true" className="size-8 stroke-[1.5] text-brand-600" />
        <h3 className="mt-4 font-semibold text-ink text-lg">Curated Collection</h3>
        <p className="mt-1 max-w-sm text-ink-soft">
          You have {formatCount(totalItems, 'item')} in your collection. Manage them in the dedicated wishlist
          page.
        </p>
        <Link to="/wishlist" className={buttonStyles({ variant: 'primary', size: 'lg', className: 'mt-6' })}>
          Go to Collection
        </Link>
      </div>
    </>
  )
}

/**
 * Kept apart from the page because hooks can't be called conditionally: here `userId` is certain
 * to be set before the profile query is built.
 */
function Account({ userId }: { userId: string }) {
  // The query function creates the profile if there is none yet, so a first visit needs no
  // separate step.
  const query = useQuery(shopperProfileQuery(userId))
  const [tab, setTab] = useTabParam(TABS)
  // The page leaves for the sign-in when the session ends.
  const signOut = useAppMutation({ mutationFn: signOutShopper })
  // Shared by the tabs and "Sign Out" to keep them aligned: icon above label on small screens,
  // side by side from `lg` up.
  const item =
    'max-lg:h-auto max-lg:flex-col max-lg:justify-start max-lg:gap-1 max-lg:whitespace-normal max-lg:px-0 max-lg:py-2 max-lg:text-xs lg:h-11 lg:justify-start'
  return (
    <QueryState query={query} loading={LOADING} errorTitle="Failed to load customer profile">
      {(profile) => (
        <>
          <Greeting profile={profile} />
          <div className="mt-5 grid grid-cols-1 items-start gap-6 lg:mt-8 lg:grid-cols-[14rem_minmax(0,1fr)] lg:gap-12">
            <nav aria-label="Account" className="grid grid-cols-5 gap-1 lg:grid-cols-1">
              {TABS.map(({ value, label, icon }) => (
                <Button
                  key={value}
                  variant="ghost"
                  icon={icon}
                  aria-current={value === tab ? 'page' : undefined}
                  className={cn(item, value === tab && 'bg-brand-50 text-brand-700')}
                  onClick={() => setTab(value)}
                >
                  {label}
                </Button>
              ))}
              <Button
                variant="ghost"
                icon={<LogOut />}
                busy={signOut.isPending}
                className={cn(item, 'lg:mt-4')}
                onClick={() => signOut.mutate()}
              >
                Sign Out
              </Button>
            </nav>
            <section>
              {tab === 'overview' && <OverviewTab profile={profile} />}
              {tab === 'orders' && <OrdersTab profile={profile} />}
              {tab === 'addresses' && <AddressesTab profile={profile} />}
              {tab === 'wishlist' && <CollectionTab />}
            </section>
          </div>
        </>
      )}
    </QueryState>
  )
}

/**
 * The order of the checks matters: until `isReady`, a missing `userId` says nothing yet, and
 * redirecting on it could send a signed-in shopper to the login.
 */
export default function ShopAccountPage() {
  const { isReady, userId } = useShopper()
  const { pathname, search } = useLocation()
  useShopTitle('Your Account')
  if (!isReady) return LOADING
  // Encoding keeps the page's own query inside the one parameter: `/account?tab=orders` travels as
  // `%2Faccount%3Ftab%3Dorders`. Without a query nothing needs carrying, as the login falls back
  // to `/account`. With `replace`, the Back button doesn't return to this redirect.
  if (!userId)
    return (
      <Navigate replace to={search ? `/login?redirect=${encodeURIComponent(pathname + search)}` : '/login'} />
    )
  return (
    <div className={cn(PAGE_WIDTH, 'pt-6 pb-16 sm:pt-10')}>
      <Account userId={userId} />
    </div>
  )
}
