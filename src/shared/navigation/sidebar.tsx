/*
 * Draws the main menu's frame and its links, while the caller supplies the head, the items and the
 * foot. One `aside` serves as both column and drawer: CSS classes place it, and the state here
 * decides whether words fit. That answer goes down to the caller's render functions as `wide`, and
 * up through `onExpandedChange` for the column alone. The scroll position lives outside the
 * component, so it outlasts an unmount: clicks in the menu save it and the next mount restores it.
 */
import { ChevronsLeft, type LucideIcon, Menu as MenuIcon, X } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Link } from 'react-router'
import { navRow } from '@/shared/navigation/nav-group'
import { useDrawer } from '@/shared/navigation/use-drawer'
import { cn } from '@/ui/cn'
import { useMediaQuery } from '@/ui/use-media-query'

/** Where the menu was scrolled to, for the next time that it is shown. */
let navScrollOffset = 0

interface SidebarLinkProps {
  item: { name: string; to: string; icon: LucideIcon }
  /**
   * Decided by the caller; here it only sets the highlight, the bar at the edge and
   * `aria-current`.
   */
  active: boolean
  /**
   * When false only the icon is drawn, and the name moves to the tooltip and the accessible label
   * so that the link keeps a name.
   */
  wide: boolean
  onNavigate: () => void
}

export function SidebarLink({ item: { name, to, icon: Icon }, active, wide, onNavigate }: SidebarLinkProps) {
  return (
    <li className="relative">
      <Link
        to={to}
        onClick={onNavigate}
        title={wide ? undefined : name}
        aria-label={wide ? undefined : name}
        aria-current={active ? 'page' : undefined}
        className={cn(navRow(active), !wide && 'justify-center px-0')}
      >
        <Icon aria-hidden="true" className="size-4.5 stroke-[1.75]" />
        {wide && <span className="truncate">{name}</span>}
      </Link>
      {active && (
        <span
          aria-hidden="true"
          className="-right-3 absolute inset-y-1 w-[3px] rounded-l-full bg-brand-600"
        />
      )}
    </li>
  )
}

export interface SidebarProps {
  /** The band at the top; `wide` says whether there is room for words. */
  head: (wide: boolean) => ReactNode
  /** The menu's list items. */
  children: (menu: { wide: boolean; onNavigate: () => void }) => ReactNode
  /** Above the menu, in the drawer only. */
  drawerLead?: ReactNode
  /** Below the menu, while there is room for words. */
  foot?: ReactNode
  /** Told whether the column has room for words, at first and after every change. */
  onExpandedChange: (expanded: boolean) => void
}

/** The main menu: a column on large screens, elsewhere a drawer behind a button. */
export function Sidebar({ head, children, drawerLead, foot, onExpandedChange }: SidebarProps) {
  // Its `onBlur` sits on the wrapper around both the button and the `aside`, so moving the focus
  // between those two doesn't close the drawer.
  const drawer = useDrawer()
  // Kept in component state only, so a fresh mount starts with the column open.
  const [collapsed, setCollapsed] = useState(false)
  const [hovering, setHovering] = useState(false)
  // Set only by `:focus-visible` while collapsed, so that keyboard users can read the names; it is
  // cleared once the focus leaves the `aside`.
  const [hasKeyboard, setHasKeyboard] = useState(false)
  // The same width as in `useDrawer`, and it has to agree with the `lg:` classes below. Otherwise
  // the words and the layout would switch at different widths.
  const isColumn = useMediaQuery('(min-width: 1024px)')
  // A collapsed column opens for as long as the pointer or the keyboard focus is in it, without
  // changing `collapsed`.
  const columnIsWide = !collapsed || hovering || hasKeyboard
  // The drawer has its full width even when the column was collapsed before the window got narrow,
  // so it shows words regardless.
  const wide = columnIsWide || !isColumn
  const area = useRef<HTMLElement>(null)

  // Reports the column's state, not `wide`, so opening the drawer tells the caller nothing. A
  // callback that is new on each render would run this again each time, so callers should pass a
  // stable one.
  useEffect(() => onExpandedChange(columnIsWide), [columnIsWide, onExpandedChange])
  // A layout effect runs before the browser paints, so the menu doesn't visibly jump from the top
  // to its old position.
  useLayoutEffect(() => {
    if (area.current) area.current.scrollTop = navScrollOffset
  }, [])

  // Also runs in the capture phase of any click in the `nav`, which comes before the clicked
  // link's own handler can change the page.
  const keepScroll = () => {
    navScrollOffset = area.current?.scrollTop ?? 0
  }
  // Closes the drawer directly, because `useDrawer` reacts only to a new pathname: a link to the
  // open page, or one that differs only in its query, would leave it open.
  const onNavigate = () => {
    keepScroll()
    drawer.setOpen(false)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: It only watches where the focus goes.
    <div onBlur={drawer.onBlur} className="print:hidden">
      <button
        type="button"
        aria-label={drawer.open ? 'Close menu' : 'Open menu'}
        aria-expanded={drawer.open}
        aria-controls="mv-mobile-nav"
        onClick={() => drawer.setOpen(!drawer.open)}
        className={cn(
          'focus-ring tap-around fixed top-[calc(0.75rem+var(--safe-top))] left-[0.75rem] z-45 grid size-[2.5rem] place-items-center rounded-lg transition-colors lg:hidden',
          drawer.open ? 'text-white outline-white! hover:bg-white/15' : 'text-ink-soft hover:bg-ink/6',
        )}
      >
        {drawer.open ? (
          <X aria-hidden="true" className="size-5" />
        ) : (
          <MenuIcon aria-hidden="true" className="size-5" />
        )}
      </button>
      {drawer.open && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: The button and Escape do the same.
        <div
          onClick={() => drawer.setOpen(false)}
          className="fixed inset-0 z-35 bg-ink/40 motion-safe:animate-appear lg:hidden"
        />
      )}
      <aside
        id="mv-mobile-nav"
        aria-label="Main menu"
        onMouseEnter={() => collapsed && setHovering(true)}
        onMouseLeave={() => collapsed && setHovering(false)}
        onFocus={({ target }) => collapsed && target.matches(':focus-visible') && setHasKeyboard(true)}
        onBlur={({ currentTarget, relatedTarget }) =>
          currentTarget.contains(relatedTarget) || setHasKeyboard(false)
        }
        className={cn(
          'fixed inset-y-0 left-0 z-40 flex w-[16rem] flex-col border-line border-r bg-surface pt-[var(--safe-top)]',
          'transition-[width,translate,visibility] duration-300 motion-reduce:transition-none',
          !drawer.open && 'max-lg:-translate-x-full max-lg:invisible',
          !columnIsWide && 'lg:w-[5rem]',
        )}
      >
        <div
          className={cn(
            '-mt-[var(--safe-top)] box-content flex h-[4rem] shrink-0 items-center bg-brand-600 pt-[var(--safe-top)]',
            wide ? 'px-5 max-lg:pl-[4rem]' : 'justify-center',
          )}
        >
          {head(wide)}
        </div>
        <nav
          ref={area}
          aria-label="Main"
          onClickCapture={keepScroll}
          className="flex-1 overflow-y-auto overflow-x-hidden overscroll-contain px-3 py-3 [scrollbar-width:none]"
        >
          {!isColumn && drawerLead}
          <ul className="flex flex-col gap-0.5">{children({ wide, onNavigate })}</ul>
        </nav>
        {wide && foot}
        <div className="hidden border-line-soft border-t p-3 lg:block">
          <button
            type="button"
            title={collapsed ? 'Expand sidebar' : 'Collapse sidebar'}
            aria-label={collapsed ? 'Expand sidebar' : 'Collapse sidebar'}
            onClick={() => {
              setCollapsed(!collapsed)
              // The button still has the focus after a key press. If the flag stayed set,
              // collapsing would show no effect until the focus moved out.
              setHasKeyboard(false)
            }}
            className={cn(navRow(false), !wide && 'justify-center px-0')}
          >
            <ChevronsLeft
              aria-hidden="true"
              className={cn(
                'size-4.5 stroke-[1.75] transition-transform duration-300',
                collapsed && 'rotate-180',
              )}
            />
            {wide && <span>{collapsed ? 'Expand' : 'Collapse'}</span>}
          </button>
        </div>
      </aside>
    </div>
  )
}
