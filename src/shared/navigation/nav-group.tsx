/*
 * Draws foldable menu groups whose links may have foldable sections of their own. The current
 * address decides which rows are marked and opens the groups that hold the page; both levels share
 * `useDisclosure` for this. A person's toggles are written to the navigation memory under a
 * storage key, which each nested level extends with its link's name. `NavGroup` hands links with
 * tabs to `NavSubTabs` and draws the others itself.
 */
import { ChevronRight, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { Link, useLocation } from 'react-router'
import { readNavGroupExpanded, writeNavGroupExpanded } from '@/shared/navigation/nav-memory'
import { isSection, isWithin, menuPath } from '@/shared/navigation/nav-path'
import { cn } from '@/ui/cn'

/** One section of a page, as a link of its own. */
export interface NavTab {
  name: string
  to: string
}

export interface NavGroupLink extends NavTab {
  /**
   * Missing or empty, the link is a plain row without a toggle.
   */
  tabs?: readonly NavTab[]
}

/** What every row of a menu looks like, the links at its top level included. */
export function navRow(active: boolean): string {
  return cn(
    'focus-ring-inside tap-height flex h-9 w-full items-center gap-3 rounded-lg px-3 text-left font-medium text-sm',
    'transition-colors duration-100 [&_svg]:shrink-0',
    active ? 'bg-brand-50 text-brand-700' : 'text-ink-soft hover:bg-ink/4 hover:text-ink',
  )
}

const INNER_ROW = 'h-8 gap-2 px-2.5 font-normal'

/** Open while its page is: arriving there opens it, and a toggle is remembered for the session. */
function useDisclosure(storageKey: string, holdsPage: boolean) {
  // The memory is read only on mounting, and not at all if the group holds the page, which opens
  // it whatever was stored.
  const [open, setOpen] = useState(() => holdsPage || readNavGroupExpanded(storageKey))
  const [heldPage, setHeldPage] = useState(holdsPage)
  // Setting state while rendering makes React render again before it paints, so the group doesn't
  // appear closed for a moment. `heldPage` has to be updated here each time, or the condition
  // would stay true and the renders would not end.
  if (heldPage !== holdsPage) {
    setHeldPage(holdsPage)
    // Leaving the page doesn't fold the group; it stays as it was.
    if (holdsPage) setOpen(true)
  }
  // Only a toggle is written. A group folded by hand while its page is open stays folded, opens
  // again on the next arrival, and is still stored as folded.
  const toggle = () => {
    setOpen(!open)
    writeNavGroupExpanded(storageKey, !open)
  }
  return { open, toggle }
}

function Chevron({ open }: { open: boolean }) {
  return (
    <ChevronRight
      aria-hidden="true"
      className={cn('size-4 text-ink-faint transition-transform duration-150', open && 'rotate-90')}
    />
  )
}

export interface NavSubTabsProps {
  child: NavGroupLink
  onNavigate?: () => void
  storageKey: string
}

/** A link with the sections of its page under it. */
export function NavSubTabs({ child, onNavigate, storageKey }: NavSubTabsProps) {
  const { pathname, search } = useLocation()
  const path = menuPath(pathname)
  const active = isWithin(path, child.to)
  const { open, toggle } = useDisclosure(storageKey, active)
  // The toggle lies beside the link, over its right end, because a button may not be nested in a
  // link. The link navigates without folding, and the button folds without navigating.
  return (
    <>
      <div className="relative">
        <Link
          to={child.to}
          onClick={onNavigate}
          aria-current={active ? 'page' : undefined}
          className={cn(navRow(active), INNER_ROW, 'pr-9', active && 'font-medium')}
        >
          <span className="truncate">{child.name}</span>
        </Link>
        <button
          type="button"
          aria-expanded={open}
          aria-label={`${open ? 'Hide' : 'Show'} ${child.name} sections`}
          onClick={toggle}
          className="focus-ring-inside absolute inset-y-0 right-0 grid w-8 place-items-center rounded-lg hover:bg-ink/6 pointer-coarse:w-11"
        >
          <Chevron open={open} />
        </button>
      </div>
      {open && (
        <ul className="my-0.5 ml-2.5 border-line border-l pl-2">
          {child.tabs?.map((tab) => {
            // Takes the query string too, as sections of one page may differ only in that.
            const isCurrent = isSection(path, search, tab.to)
            return (
              <li key={tab.to}>
                <Link
                  to={tab.to}
                  onClick={onNavigate}
                  aria-current={isCurrent ? 'true' : undefined}
                  className={cn(
                    'focus-ring-inside tap-height flex h-7 items-center rounded-md px-2 text-[0.8125rem] transition-colors duration-100',
                    isCurrent ? 'font-medium text-brand-700' : 'text-ink-soft hover:text-ink',
                  )}
                >
                  <span className="truncate">{tab.name}</span>
                </Link>
              </li>
            )
          })}
        </ul>
      )}
    </>
  )
}

export interface NavGroupProps {
  name: string
  icon: LucideIcon
  children: readonly NavGroupLink[]
  /** Room for a label; otherwise only the icon shows. */
  isExpanded: boolean
  /**
   * Called when a link is clicked, not when a group is folded.
   */
  onNavigate?: () => void
  storageKey: string
}

/** Links of one subject that fold away under their name. */
export function NavGroup({
  name,
  icon: Icon,
  children: links,
  isExpanded,
  onNavigate,
  storageKey,
}: NavGroupProps) {
  const { pathname, search } = useLocation()
  const path = menuPath(pathname)
  // Counts any link of the group, so a page deeper than the link itself can hold the group open
  // too.
  const holdsPage = links.some(({ to }) => isWithin(path, to))
  const { open, toggle } = useDisclosure(storageKey, holdsPage)
  // Narrowing the menu hides the links but leaves `open` alone, so they return when it widens.
  const showsLinks = open && isExpanded
  // The most specific link wins. With `/stock` and `/stock/counts` in a group and both containing
  // the path, `/stock` gives way and just one row is marked. The added slash keeps a mere common
  // beginning, such as `/stocktake`, from counting as deeper.
  const isOpenPage = (to: string) =>
    isWithin(path, to) && !links.some((other) => other.to.startsWith(`${to}/`) && isWithin(path, other.to))
  // The group's own row is marked only while its links are hidden, since otherwise the link shows
  // where the person is. Without room for a label the name moves to `aria-label` and `title`, so
  // the icon still has one.
  return (
    <li>
      <button
        type="button"
        aria-expanded={open}
        aria-label={isExpanded ? undefined : name}
        title={isExpanded ? undefined : name}
        onClick={toggle}
        className={cn(navRow(holdsPage && !showsLinks), !isExpanded && 'justify-center px-0')}
      >
        <Icon aria-hidden="true" className="size-4.5 stroke-[1.75]" />
        {isExpanded && (
          <>
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <Chevron open={open} />
          </>
        )}
      </button>
      {showsLinks && (
        <ul className="mt-0.5 mb-1.5 ml-5 flex flex-col gap-px border-line border-l pl-3">
          {links.map((link) => {
            // The nested key joins both names, as in `sales:Orders` for a group stored under
            // `sales`, so equal link names in different groups are remembered apart.
            if (link.tabs?.length) {
              return (
                <li key={link.to}>
                  <NavSubTabs
                    child={link}
                    onNavigate={onNavigate}
                    storageKey={`${storageKey}:${link.name}`}
                  />
                </li>
              )
            }
            // A link with a query is compared as a section, because `isOpenPage` looks at the path
            // alone and could not tell two such links apart.
            const active = link.to.includes('?') ? isSection(path, search, link.to) : isOpenPage(link.to)
            return (
              <li key={link.to}>
                <Link
                  to={link.to}
                  onClick={onNavigate}
                  aria-current={active ? 'page' : undefined}
                  className={cn(navRow(active), INNER_ROW, active && 'font-medium')}
                >
                  <span className="truncate">{link.name}</span>
                </Link>
              </li>
            )
          })}
        </ul>
      )}
    </li>
  )
}
