/*
 * Draws the bar at the top of the public pages, with inline links and a drawer menu that repeat
 * the same list of destinations. Two outside values feed it: the route, which marks the current
 * link, and the scroll position, which sets an attribute for styling. The drawer's open state
 * comes from a shared hook and drives the button's label, the menu and the backdrop together.
 * Following a link to a page of the site closes the menu, since the header itself doesn't unmount
 * on navigation.
 */
import clsx from 'clsx'
import { ArrowUpRight, ChevronRight, Menu, X } from 'lucide-react'
import { useEffect, useSyncExternalStore } from 'react'
import { Link, useLocation } from 'react-router'
import { DOCS_URL } from '@/foundation/deployment/platform-addresses'
import { useDrawer } from '@/shared/navigation/use-drawer'
import { useMediaQuery } from '@/ui/use-media-query'
import { LandingButton } from '../kit/landing-button'

/**
 * Both the inline bar and the drawer map over this list, so an entry added here appears in both.
 * The path doubles as the React key and must be unique.
 */
const MARKETING_NAV_LINKS = [
  { label: 'Features', to: '/features' },
  { label: 'Marketplaces', to: '/marketplaces' },
  { label: 'Wholesale', to: '/wholesale' },
  { label: 'Agencies', to: '/agencies' },
  { label: 'Contact', to: '/contact' },
]

/**
 * Stands outside the component so that its identity stays the same between renders; a new function
 * each time would make React unsubscribe and subscribe again. It returns the cleanup, and the
 * passive option promises the browser that the listener won't block scrolling.
 */
function onScroll(listener: () => void) {
  window.addEventListener('scroll', listener, { passive: true })
  return () => window.removeEventListener('scroll', listener)
}

export function MarketingHeader() {
  const { pathname } = useLocation()
  // The snapshot is a boolean, not the offset, so scrolling from 20 to 300 pixels causes no
  // render, while crossing from 8 to 9 does. The last function supplies the value where there is
  // no window, as in server rendering.
  const scrolled = useSyncExternalStore(
    onScroll,
    () => window.scrollY > 8,
    () => false,
  )
  const narrow = useMediaQuery('(max-width: 768px)')
  const { open: menuOpen, setOpen: setMenuOpen, onBlur } = useDrawer()
  const close = () => setMenuOpen(false)

  // A wide window has no menu button, so a menu left open there would keep the scroll locked.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change closes the menu.
  useEffect(() => setMenuOpen(false), [narrow])

  // Shared by both menus so that the highlight and the aria-current value can't drift apart. The
  // path must equal the link's target exactly, and undefined leaves the attribute out on the other
  // links.
  const pageLink = (to: string, className: string) => ({
    to,
    onClick: close,
    className: clsx(className, to === pathname && 'on'),
    'aria-current': to === pathname ? ('page' as const) : undefined,
  })

  // The closed menu stays in the document, so inert is what keeps its links out of the tab order
  // and away from screen readers. The backdrop exists only while the menu is open, and a click on
  // it closes the menu.
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: It only watches where the focus goes. */}
      <header className="mv-header" data-scrolled={scrolled} onBlur={onBlur}>
        <div className="lp-container flex h-full items-center gap-2">
          <Link to="/" onClick={close} aria-label="Merovant home" className="flex h-11 shrink-0 items-center">
            <img src="/branding/mv-long-blue.png" alt="Merovant" className="h-[26px]" />
          </Link>
          <nav className="mv-navlinks" aria-label="Primary">
            {MARKETING_NAV_LINKS.map(({ label, to }) => (
              <Link key={to} {...pageLink(to, 'lp-navlink')}>
                {label}
              </Link>
            ))}
            {DOCS_URL && (
              <a className="lp-navlink" href={DOCS_URL} target="_blank" rel="noopener">
                Docs <ArrowUpRight size={13} className="opacity-50" />
              </a>
            )}
          </nav>
          <Link to="/login" onClick={close} className="mv-navcta lp-navlink">
            Sign in
          </Link>
          <LandingButton
            size="sm"
            to="/register/owner"
            onClick={close}
            className="tap-around relative ml-auto"
          >
            Start free
          </LandingButton>
          <button
            type="button"
            className="mv-burger tap-around"
            aria-label={menuOpen ? 'Close menu' : 'Open menu'}
            aria-expanded={menuOpen}
            onClick={() => setMenuOpen(!menuOpen)}
          >
            {menuOpen ? <X size={20} /> : <Menu size={20} />}
          </button>
        </div>
        <nav className="mv-menu" aria-label="Menu" data-open={menuOpen} inert={!menuOpen}>
          <div className="lp-container pt-2 pb-5">
            {MARKETING_NAV_LINKS.map(({ label, to }) => (
              <Link key={to} {...pageLink(to, 'mv-menu-row')}>
                {label} <ChevronRight size={16} />
              </Link>
            ))}
            {DOCS_URL && (
              <a className="mv-menu-row" href={DOCS_URL} target="_blank" rel="noopener" onClick={close}>
                Docs <ArrowUpRight size={16} />
              </a>
            )}
            <div className="mt-5 grid grid-cols-2 gap-3">
              <LandingButton variant="secondary" to="/login" onClick={close}>
                Sign in
              </LandingButton>
              <LandingButton to="/register/owner" onClick={close}>
                Start free
              </LandingButton>
            </div>
          </div>
        </nav>
      </header>
      {menuOpen && <div className="mv-backdrop" aria-hidden="true" onClick={close} />}
    </>
  )
}
