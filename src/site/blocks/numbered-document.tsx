/*
 * Shows a list of sections as numbered articles, next to a navigation built from the same list.
 * `useScrollSpy` is given the number of sections and hands back the active index and a `bind`
 * function that ties each article to its index. Both columns keep the order of `sections`, so that
 * index marks the matching link. On narrow screens the navigation folds into a button with a list
 * below it.
 */
import clsx from 'clsx'
import { ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { Eyebrow } from '../kit/eyebrow'
import { useScrollSpy } from '../kit/use-scroll-spy'
import { SectionLinks } from './section-links'
import { twoDigits } from './two-digits'

export interface DocumentSection {
  /**
   * Serves as the article's DOM id, the link's target and the React key, so it must be unique on
   * the whole page, not just in this list.
   */
  id: string
  heading: string
  /** Its entry in the navigation, where that differs from the heading. */
  label?: string
  body: ReactNode
}

/**
 * One list serves both layouts. From the `lg` width up it is shown whatever `open` says, and the
 * button is hidden; below that `open` decides.
 */
function OnThisPageNav({ items, active }: { items: { id: string; label: string }[]; active: number }) {
  const [open, setOpen] = useState(false)
  // The list must be closed before the scroll measures where its target is.
  const close = () => flushSync(() => setOpen(false))
  // The sticky box scrolls by itself when the list is taller than the window, so the last links
  // stay within reach.
  return (
    <aside
      aria-label="On this page"
      className="mv-reveal lg:sticky lg:top-24 lg:max-h-[calc(100vh-112px)] lg:overflow-y-auto"
    >
      <Eyebrow className="max-lg:hidden">On this page</Eyebrow>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="lp-tile flex w-full items-center gap-3 font-medium lg:hidden"
      >
        On this page <span className="lp-index ml-auto">{twoDigits(items.length)} sections</span>
        <ChevronDown aria-hidden="true" size={16} className={clsx(open && 'rotate-180')} />
      </button>
      <SectionLinks
        items={items}
        active={active}
        onSelect={close}
        className={open ? 'flex' : 'hidden lg:flex'}
      />
    </aside>
  )
}

interface Props {
  sections: DocumentSection[]
  header?: ReactNode
  footer?: ReactNode
}

/** A long text in numbered sections, beside a navigation that follows the reader. */
export function NumberedDocument({ sections, header, footer }: Props) {
  // The length must be that of the list mapped below, since `bind(index)` is called once for each
  // of its entries. `label` falls back to the heading only when it is undefined; an empty string
  // would give an empty link.
  const { active, bind } = useScrollSpy(sections.length)
  return (
    <div className="grid grid-cols-1 items-start gap-x-20 gap-y-8 lg:grid-cols-[236px_minmax(0,760px)]">
      <OnThisPageNav
        items={sections.map(({ id, heading, label = heading }) => ({ id, label }))}
        active={active}
      />
      <div className="grid grid-cols-1 gap-12">
        {header}
        {sections.map(({ id, heading, body }, index) => (
          <article key={id} id={id} ref={bind(index)} className="scroll-mt-20 lg:scroll-mt-24">
            <span className="lp-index text-(--lp-blue)">{twoDigits(index + 1)}</span>
            <h2 className="lp-h3 mt-1 mb-4">{heading}</h2>
            <div className="lp-prose lp-body">{body}</div>
          </article>
        ))}
        {footer}
      </div>
    </div>
  )
}
