/*
 * Draws the category bar, where each group's button opens a panel with that group's categories.
 * The single openSlug state holds which one is open, so there is at most one panel. A press
 * outside, Escape, a followed link or a second press on the button sets it back to null.
 */
import { ChevronDown } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { categoryPath } from './category-groups'
import { PAGE_WIDTH, TEXT_LINK } from './shop-styles'
import { useCategoryGroups } from './use-category-groups'
import { useOutsidePress } from './use-outside-press'

const ENTRY =
  'focus-ring-inside flex h-11 shrink-0 items-center gap-1 whitespace-nowrap rounded-md px-3 font-medium text-ink-soft hover:text-ink aria-expanded:text-ink'

/**
 * Kept outside the component so that the ref stays the same function: one made anew in each render
 * would be called again each time and pull the focus back to the panel. As the panel is keyed by
 * slug, switching groups makes a new element and runs this again.
 */
const focusPanel = (panel: HTMLElement | null) => panel?.focus({ preventScroll: true })

export function CategoryNavigation() {
  const [openSlug, setOpenSlug] = useState<string | null>(null)
  const close = () => setOpenSlug(null)
  const nav = useOutsidePress<HTMLElement>(close)
  const groups = useCategoryGroups()
  // Undefined when nothing is open, or when the open group is no longer in the list; no panel is
  // drawn then.
  const open = groups.find(({ slug }) => slug === openSlug)
  // One handler on the nav serves all its links. The target is the innermost element pressed, so
  // the links here must hold plain text: a press on an icon inside one would not close the panel.
  const closeOnLink = ({ target }: MouseEvent) => target instanceof HTMLAnchorElement && close()
  return (
    <nav
      ref={nav}
      aria-label="Categories"
      className="relative border-line border-b max-md:z-20"
      onClick={closeOnLink}
      onKeyDown={({ key, currentTarget }) => {
        if (key !== 'Escape' || !openSlug) return
        // The focus may be in the panel, which is about to be removed, so it goes back to the
        // button that opened it.
        currentTarget.querySelector<HTMLElement>('[aria-expanded=true]')?.focus()
        close()
      }}
    >
      <div className="mx-auto flex max-w-7xl overflow-x-auto px-1 [scrollbar-width:none] sm:px-3 lg:px-5">
        <Link to="/products" className={ENTRY}>
          All Products
        </Link>
        <Link to="/stores" className={ENTRY}>
          Shops
        </Link>
        {groups.map(({ name, slug }) => (
          <button
            key={slug}
            type="button"
            aria-expanded={slug === openSlug}
            onClick={() => setOpenSlug(slug === openSlug ? null : slug)}
            className={ENTRY}
          >
            {name}
            <ChevronDown aria-hidden="true" className={cn('size-3.5', slug === openSlug && 'rotate-180')} />
          </button>
        ))}
        <Link to="/categories" className={ENTRY}>
          More Categories
        </Link>
      </div>
      {/* Outside the row, whose scrolling would clip it. */}
      {open && (
        <div
          key={open.slug}
          // The keyboard goes on in what has just opened, not behind the remaining buttons.
          ref={focusPanel}
          tabIndex={-1}
          className="absolute inset-x-0 top-full outline-none animate-appear border-line border-y bg-surface shadow-lg"
        >
          <div className={cn(PAGE_WIDTH, 'py-5')}>
            <h2 className="font-semibold text-base">{open.name}</h2>
            <ul className="my-2 grid max-h-[45dvh] grid-cols-2 gap-x-4 overflow-y-auto md:grid-cols-4">
              {open.categories.map((name) => (
                <li key={name}>
                  <Link
                    to={categoryPath(name)}
                    className="focus-ring-inside block rounded-md py-3 text-ink-soft hover:text-brand-700"
                  >
                    {name}
                  </Link>
                </li>
              ))}
            </ul>
            <Link to={`/category/${open.slug}`} className={TEXT_LINK}>
              View All {open.name}
            </Link>
          </div>
        </div>
      )}
    </nav>
  )
}
