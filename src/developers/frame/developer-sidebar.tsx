/*
 * Draws the portal's navigation, as a drawer on small screens and as a column that folds down to
 * icons on large ones. Two states are kept apart: mobileOpen says whether the drawer shows, and
 * collapsed records that the user folded the column. The width on show is a third value,
 * isExpanded, which the parent owns, because a folded column widens under the pointer and the
 * parent moves the page along with it.
 */
import { AppWindow, BookOpen, ChevronLeft, ChevronRight, Menu, X } from 'lucide-react'
import { useState } from 'react'
import { NavLink } from 'react-router'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { useDrawer } from '@/shared/navigation/use-drawer'
import { cn } from '@/ui/cn'

/**
 * Called at each render, so the portal paths are worked out then and not when the module loads.
 */
const getDeveloperNavItems = () => [
  { to: developerPortalPath('apps'), label: 'My Applications', Icon: AppWindow },
  { to: developerPortalPath('docs'), label: 'Documentation', Icon: BookOpen },
]

interface DeveloperSidebarProps {
  /** Also while the pointer is over a collapsed sidebar. */
  isExpanded: boolean
  /**
   * The parent has to store the value and hand it back as isExpanded, or neither the pointer nor
   * the toggle changes the width.
   */
  onExpandedChange: (expanded: boolean) => void
}

export function DeveloperSidebar({ isExpanded, onExpandedChange }: DeveloperSidebarProps) {
  const { open: mobileOpen, setOpen: setMobileOpen, onBlur } = useDrawer()
  // Starts as the opposite of the parent's initial isExpanded. If both began as false, the sidebar
  // would be narrow and yet ignore the pointer, since the pointer handlers act only when this is
  // true.
  const [collapsed, setCollapsed] = useState(false)
  const close = () => setMobileOpen(false)
  // The layers depend on each other: the menu button (z-50) lies above the drawer (z-40), and that
  // above the backdrop (z-30), so the same button can close what it opened. A closed drawer is
  // invisible as well as moved off the screen, which keeps its links out of the tab order.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: It only watches where the focus goes.
    <div onBlur={onBlur}>
      <button
        type="button"
        aria-label={mobileOpen ? 'Close menu' : 'Open menu'}
        aria-expanded={mobileOpen}
        className={cn(
          'focus-ring tap-around fixed top-4 left-4 z-50 rounded-sm lg:hidden',
          mobileOpen ? 'text-white' : 'text-ink-soft',
        )}
        onClick={() => setMobileOpen(!mobileOpen)}
      >
        {mobileOpen ? <X className="size-6" /> : <Menu className="size-6" />}
      </button>
      {mobileOpen && (
        <div aria-hidden="true" className="fixed inset-0 z-30 bg-black/50 lg:hidden" onClick={close} />
      )}
      <aside
        className={cn(
          'fixed inset-y-0 left-0 z-40 flex flex-col border-line border-r bg-surface transition-all duration-300',
          isExpanded ? 'w-64' : 'w-20',
          !mobileOpen && 'max-lg:invisible max-lg:-translate-x-full',
        )}
        onPointerEnter={() => collapsed && onExpandedChange(true)}
        onPointerLeave={() => collapsed && onExpandedChange(false)}
      >
        <div className="flex h-16 shrink-0 flex-col items-center justify-center overflow-hidden whitespace-nowrap bg-brand-600 text-white">
          {isExpanded ? (
            <>
              <p className="font-bold">Developer Portal</p>
              <p className="text-xs">{PRODUCT_NAME}</p>
            </>
          ) : (
            <span className="grid size-10 place-items-center rounded-lg bg-white/15 font-bold">MV</span>
          )}
        </div>
        <nav
          aria-label="Developer portal"
          className="flex-1 overflow-y-auto overflow-x-hidden py-3 [scrollbar-width:none]"
        >
          {getDeveloperNavItems().map(({ to, label, Icon }) => (
            <NavLink
              key={to}
              to={to}
              title={isExpanded ? undefined : label}
              onClick={close}
              className={({ isActive }) =>
                cn(
                  'focus-ring flex h-11 items-center gap-3 whitespace-nowrap border-r-2 px-5 font-medium text-sm',
                  isActive
                    ? 'border-brand-600 bg-brand-50 text-brand-700'
                    : 'border-transparent text-ink-soft hover:bg-canvas',
                  !isExpanded && 'justify-center',
                )
              }
            >
              <Icon aria-hidden="true" className="size-5 shrink-0" />
              {isExpanded && label}
            </NavLink>
          ))}
        </nav>
        <div className="flex h-14 flex-col items-center justify-center overflow-hidden whitespace-nowrap border-line border-t bg-canvas text-ink-soft text-xs">
          {isExpanded && (
            <>
              <p className="font-medium tracking-wide">DEVELOPER PORTAL</p>
              <p>{PRODUCT_NAME}</p>
            </>
          )}
        </div>
        <button
          type="button"
          title={collapsed ? 'Expand sidebar' : 'Collapse sidebar'}
          className="focus-ring absolute top-1/2 -right-3 hidden h-12 w-6 -translate-y-1/2 place-items-center rounded-md bg-brand-600 text-white lg:grid"
          onClick={() => {
            setCollapsed(!collapsed)
            // Still the value from before the click, which is just the new width: folding passes
            // false, unfolding passes true. After folding, the sidebar narrows even if the pointer
            // rests on it, and widens at the next pointer enter. When a folded sidebar is already
            // wide under the pointer, the click leaves the width as it is, and only stops it from
            // narrowing when the pointer leaves.
            onExpandedChange(collapsed)
          }}
        >
          {collapsed ? <ChevronRight className="size-4" /> : <ChevronLeft className="size-4" />}
        </button>
      </aside>
    </div>
  )
}
