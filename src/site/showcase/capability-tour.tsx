/*
 * Renders one array of chapters twice, as numbered entries in a side list and as articles with
 * their visuals. `useScrollSpy` ties the two together: each article registers under its index
 * through `bind`, `active` marks the matching list entry, and a click on an entry scrolls to the
 * article held in `refs` at the same index.
 */
import clsx from 'clsx'
import type { ReactNode } from 'react'
import { scrollRefIntoView } from '../blocks/scroll-to'
import { twoDigits } from '../blocks/two-digits'
import { Eyebrow } from '../kit/eyebrow'
import { useScrollSpy } from '../kit/use-scroll-spy'

export interface TourChapter {
  /**
   * Serves as the React key in both lists, so it has to be unique within a tour.
   */
  label: string
  title: string
  /**
   * Without it the chapter has no paragraph.
   */
  text?: ReactNode
  visual: ReactNode
  /**
   * Adds its class whether or not the tour is framed.
   */
  dark?: boolean
}

/** Chapters beside a sticky list that follows the scroll position. */
export function CapabilityTour({
  eyebrow,
  title,
  chapters,
  framed = true,
}: {
  eyebrow: string
  title: string
  chapters: TourChapter[]
  /** Whether each visual stands on a tinted stage. */
  framed?: boolean
}) {
  // The click handler reads `refs` at the time of the click, not during rendering; an index with
  // no article yields null.
  const { active, bind, refs } = useScrollSpy(chapters.length)
  return (
    <div className="lp-tour">
      <div className="lp-tour-nav mv-reveal">
        <Eyebrow>{eyebrow}</Eyebrow>
        <h2 className="lp-h2 mt-4">{title}</h2>
        <ol className="lp-tour-list">
          {chapters.map(({ label }, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: a shortcut for the pointer; the chapters follow in reading order.
            <li
              key={label}
              className={clsx('cursor-pointer', index === active && 'on')}
              onClick={() => scrollRefIntoView({ current: refs.current[index] ?? null })}
            >
              <span className="lp-index">{twoDigits(index + 1)}</span>
              {label}
            </li>
          ))}
        </ol>
      </div>
      <div>
        {chapters.map((chapter, index) => (
          <article key={chapter.label} ref={bind(index)} className="lp-chapter mv-reveal">
            <div className="lp-chapter-kicker">
              {twoDigits(index + 1)} — {chapter.label}
            </div>
            <h3 className="lp-h3">{chapter.title}</h3>
            {chapter.text && <p className="lp-body max-w-[58ch]">{chapter.text}</p>}
            <div
              className={clsx(
                framed ? 'lp-chapter-visual' : 'mt-3',
                chapter.dark && 'lp-chapter-visual--dark',
              )}
            >
              {chapter.visual}
            </div>
          </article>
        ))}
      </div>
    </div>
  )
}
