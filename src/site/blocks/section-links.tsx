/*
 * Renders a list of anchors, numbered from 1, with the active one marked by class and by
 * `aria-current`. A click is handled in script: the caller is told first, then the page scrolls.
 */
import clsx from 'clsx'
import { scrollToId } from './scroll-to'
import { twoDigits } from './two-digits'

interface Props {
  items: readonly { id: string; label: string }[]
  /**
   * Index into `items`, counted from 0; one outside the list marks no link.
   */
  active: number
  className?: string
  onSelect?: () => void
}

/** Numbered links that scroll to a page's sections without changing its address. */
export function SectionLinks({ items, active, className, onSelect }: Props) {
  return (
    <div className={clsx('lp-tour-list mt-4 *:py-2.5 *:text-sm', className)}>
      {items.map(({ id, label }, index) => (
        <a
          key={id}
          href={`#${id}`}
          className={clsx(index === active && 'on')}
          aria-current={index === active ? 'location' : undefined}
          onClick={(event) => {
            // Holds back the browser's own jump, which would put `#id` into the address.
            event.preventDefault()
            // Comes before the scroll so that the caller can change the layout first, as a folding
            // list does when it closes.
            onSelect?.()
            scrollToId(id)
          }}
        >
          <span className="lp-index">{twoDigits(index + 1)}</span>
          {label}
        </a>
      ))}
    </div>
  )
}
