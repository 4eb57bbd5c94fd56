/*
 * Renders the FAQ page with its search box, category navigation and expandable questions. The
 * typed text goes through searchFaq on every render, and the resulting categories feed the links,
 * the chips, the scroll spy and the sections alike, so these agree on what is shown. The page, not
 * the single question, owns the list of open anchors. That list changes in two ways: through a
 * click on a question, and through the address fragment, which opens the linked question and
 * scrolls to it.
 */
import clsx from 'clsx'
import { Search } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { Hero } from '../blocks/hero'
import { InlineLink } from '../blocks/inline-link'
import { scrollToId } from '../blocks/scroll-to'
import { Section } from '../blocks/section'
import { SectionLinks } from '../blocks/section-links'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { twoDigits } from '../blocks/two-digits'
import { Eyebrow } from '../kit/eyebrow'
import { useScrollSpy } from '../kit/use-scroll-spy'
import { StartFreePanel } from '../showcase/start-free-panel'
import './faq.css'
import { FAQ_CATEGORIES } from './faq-content'
import { FaqQuestion } from './faq-question'
import { searchFaq } from './search-faq'

/**
 * Built once from all categories, so a search does not alter it. Bold and link runs are reduced to
 * their text, because the answer is a single string here.
 */
const STRUCTURED_DATA = JSON.stringify({
  '@context': 'https://schema.org',
  '@type': 'FAQPage',
  mainEntity: FAQ_CATEGORIES.flatMap(({ items }) => items).map(({ q, a }) => ({
    '@type': 'Question',
    name: q,
    acceptedAnswer: {
      '@type': 'Answer',
      text: a.map((run) => (typeof run === 'string' ? run : run.text)).join(''),
    },
  })),
})

export default function FaqPage() {
  const [search, setSearch] = useState('')
  // Anchors of the open questions; several can be open at once. Kept here, an open question that a
  // search hides is still open when it comes back.
  const [open, setOpen] = useState<string[]>([])
  const shownCategories = searchFaq(FAQ_CATEGORIES, search)
  // searchFaq returns new arrays each time, while the joined ids compare equal as long as the same
  // categories are shown. They also tell apart two results of the same length.
  const { active, bind } = useScrollSpy(shownCategories.length, shownCategories.map(({ id }) => id).join())

  // "#cost" gives "cost"; an address without a fragment gives an empty string, and the effect
  // below then does nothing.
  const linkedId = useLocation().hash.slice(1)
  useEffect(() => {
    if (!linkedId) return
    // May add an anchor that is already in the list. That does no harm, because toggle filters out
    // every copy when the question is closed.
    setOpen((anchors) => [...anchors, linkedId])
    // After the layout's own scroll to the top.
    const timer = setTimeout(() => scrollToId(`faq-${linkedId}`, 'center'), 60)
    // Cancels a scroll still waiting when the fragment changes or the page is left within the 60
    // ms.
    return () => clearTimeout(timer)
  }, [linkedId])

  // Opening a question puts its anchor in the address, so the address can be copied as a link to
  // it.
  function toggle(anchor: string) {
    // Closing returns early and leaves the address as it is.
    if (open.includes(anchor)) return setOpen(open.filter((other) => other !== anchor))
    setOpen([...open, anchor])
    // Past the router, which would count a page view and scroll.
    history.replaceState(history.state, '', `#${anchor}`)
  }

  // The index of a category ties its section to the scroll spy and to the highlighted chip, so
  // both loops must run over the same shownCategories.
  return (
    <SitePage label="FAQ">
      <script type="application/ld+json">{STRUCTURED_DATA}</script>
      <Hero
        kicker={<Eyebrow>Questions</Eyebrow>}
        lines={["Everything you're wondering,", <Serif key="accent">answered.</Serif>]}
        lead={
          <>
            Getting started, your data, payments, wholesale, marketplaces and more. Can't find it?{' '}
            <InlineLink to="/contact">Talk to us</InlineLink> — a real person replies.
          </>
        }
      />
      <Section tone="band" tight>
        <div className="grid grid-cols-1 items-start gap-x-20 gap-y-8 lg:grid-cols-[250px_minmax(0,1fr)]">
          <aside aria-label="Categories" className="lg:sticky lg:top-24">
            <label className="flex h-11 items-center gap-2.5 rounded-xl border border-(--lp-line-strong) px-3 focus-within:border-(--lp-blue) focus-within:ring-(--lp-blue) focus-within:ring-1">
              <Search aria-hidden="true" size={16} className="flex-none text-(--lp-ink-3)" />
              <input
                type="search"
                aria-label="Search questions"
                placeholder="Search questions…"
                className="h-full w-full outline-none"
                value={search}
                onChange={(event) => setSearch(event.target.value)}
              />
            </label>
            <SectionLinks items={shownCategories} active={active} className="border-0" />
            {shownCategories.length > 0 && (
              <ul className="mt-3 flex snap-x gap-2 overflow-x-auto py-1 lg:hidden">
                {shownCategories.map(({ id, label }, index) => (
                  <li key={id} className="snap-start">
                    <button
                      type="button"
                      className={clsx('lp-chip fq-chip h-10', index === active && 'on')}
                      onClick={() => scrollToId(id)}
                    >
                      {label}
                    </button>
                  </li>
                ))}
              </ul>
            )}
          </aside>
          <div className="grid gap-14">
            {shownCategories.length === 0 && (
              <p role="status" className="lp-lead wrap-anywhere">
                No questions match “{search}”. Try a different word, or{' '}
                <InlineLink to="/contact">talk to us</InlineLink>.
              </p>
            )}
            {shownCategories.map(({ id, label, items }, index) => (
              <section key={id} id={id} ref={bind(index)} className="scroll-mt-20 lg:scroll-mt-24">
                <div className="mb-2 flex items-baseline gap-4">
                  <span className="lp-index text-(--lp-blue)">{twoDigits(index + 1)}</span>
                  <h2 className="lp-h3">{label}</h2>
                </div>
                <ul>
                  {items.map((item) => (
                    <FaqQuestion
                      key={item.anchor}
                      item={item}
                      open={open.includes(item.anchor)}
                      onToggle={() => toggle(item.anchor)}
                    />
                  ))}
                </ul>
              </section>
            ))}
          </div>
        </div>
      </Section>
      <StartFreePanel
        title="Still have a question?"
        lead="Open a store and see for yourself, or ask us first."
      />
    </SitePage>
  )
}
