/*
 * Shows the integration chapters as a column of articles next to a list of buttons that jump to
 * them. The scroll spy links the two halves: each article registers under its index, and the
 * button with the active index is highlighted.
 */
import clsx from 'clsx'
import { scrollToId } from '../blocks/scroll-to'
import { Section } from '../blocks/section'
import { twoDigits } from '../blocks/two-digits'
import { SectionHead } from '../kit/section-head'
import { useScrollSpy } from '../kit/use-scroll-spy'
import { INTEGRATION_CHAPTERS } from './integration-chapters'

export function IntegrationTour() {
  // The spy is told how many chapters there are, and bind(index) yields the ref for one article.
  // Both maps below must run over the same array in the same order, or the highlight would land on
  // the wrong button.
  const { active, bind } = useScrollSpy(INTEGRATION_CHAPTERS.length)
  // Indexes start at zero, so one is added before a number is shown: the chapter at index 0 is
  // numbered 1 in the list and in its kicker.
  return (
    <Section>
      <div className="lp-tour">
        <div className="lp-tour-nav mv-reveal">
          <SectionHead eyebrow="Out of the box" title="The tools Merovant connects to out of the box." />
          <div className="lp-tour-list">
            {INTEGRATION_CHAPTERS.map(({ id, name }, index) => (
              <button
                key={id}
                type="button"
                className={clsx(index === active && 'on')}
                onClick={() => scrollToId(id, 'center')}
              >
                <span className="lp-index">{twoDigits(index + 1)}</span>
                {name}
              </button>
            ))}
          </div>
        </div>
        <div>
          {INTEGRATION_CHAPTERS.map(({ id, name, title, text, tools }, index) => (
            <article key={id} id={id} ref={bind(index)} className="lp-chapter mv-reveal">
              <p className="lp-chapter-kicker">
                {twoDigits(index + 1)} — {name}
              </p>
              <h3 className="lp-h3">{title}</h3>
              {text && <p className="lp-body">{text}</p>}
              <div className="mt-3">{tools}</div>
            </article>
          ))}
        </div>
      </div>
    </Section>
  )
}
