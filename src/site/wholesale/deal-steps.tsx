/*
 * Lets a visitor step through a wholesale deal with a strip of tabs over one panel. `selected` is
 * the only state: it picks the highlighted tab, the tag and the entry of `DOCUMENTS`, so those
 * lists must agree in length and order. Clicks and keys both end in `selectDealStep`, which sets
 * the state, moves the focus and centres the tab when the strip overflows.
 */
import clsx from 'clsx'
import { type KeyboardEvent, useRef, useState } from 'react'
import { Line } from '../blocks/mock-ups'
import { scrollBehavior } from '../blocks/scroll-to'
import { CheckIcon } from '../kit/check-icon'
import { WHOLESALE_DEAL_DOC_TAGS, WHOLESALE_DEAL_STEPS } from './wholesale-content'

const figure = (text: string) => <span className="lp-figure">{text}</span>
const TOTAL = 'border-(--lp-line) border-t pt-3'

/**
 * Matched to the steps by position. The sums are fixed text and belong together: $90.00 less 18%
 * is $73.80, 40 cases make $2,952.00, and a limit of $8,000.00 then leaves $5,048.00. Where
 * `number` is absent, nothing stands beside the label.
 */
const DOCUMENTS = [
  {
    label: 'QUOTE REQUEST',
    foot: 'Awaiting your price — nothing is priced until you say so.',
    body: (
      <Line
        label="House Blend · Whole Bean"
        note="Delivery to 3 café locations · repeat monthly"
        value={figure('40 cases')}
      />
    ),
  },
  {
    label: 'YOUR QUOTE · THEIR TIER',
    foot: 'Riverside Cafés is on Tier 2, so this is the price they see — you didn’t look it up.',
    body: (
      <>
        <Line
          label="House Blend · Whole Bean"
          note="40 cases"
          value={
            <>
              <s>$90.00</s>→<b className="text-(--lp-blue)">$73.80</b>
              <small>per case</small>
            </>
          }
        />
        <Line label="List price · 40 cases" value={<s>$3,600.00</s>} />
        <Line label="Tier 2 wholesale · −18%" value="−$648.00" className="text-(--lp-blue)" />
        <Line label="Their price" value={figure('$2,952.00')} className={TOTAL} />
      </>
    ),
  },
  {
    label: 'PURCHASE ORDER',
    number: 'PO #1043',
    foot: 'The order keeps the price that you quoted.',
    body: (
      <>
        <Line
          label="House Blend · Whole Bean"
          note="40 cases at $73.80 · Tier 2 wholesale"
          value={figure('$2,952.00')}
        />
        <p className="flex flex-wrap items-center gap-3 text-(--lp-ink-3) text-sm">
          <span className="lp-tag lp-tag--green">
            <CheckIcon size={12} />
            Within their credit limit
          </span>
          Quote accepted · ready to fulfil
        </p>
      </>
    ),
  },
  {
    label: 'INVOICE',
    number: 'INV #2088',
    foot: 'Paid on day 30 — their credit frees up again on its own, ready for the next order.',
    body: (
      <>
        <Line label="Against PO #1043" note="Net 30 · due 12 August" value={figure('$2,952.00')} />
        <Line label="Credit limit" value="$8,000.00" />
        <Line label="Used by this order" value="$2,952.00" />
        <Line
          label="Credit remaining"
          value={<b className="text-(--lp-blue)">$5,048.00</b>}
          className={TOTAL}
        />
      </>
    ),
  },
]

/** The four stages of a deal as tabs, over the document of the selected one. */
export function DealSteps() {
  const [selected, setSelected] = useState(0)
  const stripRef = useRef<HTMLDivElement>(null)

  // The focus can move before React has rendered the new selection, because all the tabs are
  // already in the strip and a script can focus one whose `tabIndex` is -1.
  function selectDealStep(index: number) {
    setSelected(index)
    const strip = stripRef.current
    const tab = strip?.querySelectorAll('button')[index]
    if (!strip || !tab) return
    // Without `preventScroll` the browser could scroll the tab into view itself and compete with
    // the centring below.
    tab.focus({ preventScroll: true })
    // There is nothing to scroll when all the tabs fit; the extra pixel absorbs rounding in the
    // two widths.
    if (strip.scrollWidth <= strip.clientWidth + 1) return
    // Measured from the strip's visible edge, so the distance already scrolled has to be added
    // back.
    const offset = tab.getBoundingClientRect().left - strip.getBoundingClientRect().left
    // With 100 px scrolled, a 400 px strip and a 230 px tab 200 px from its edge, this gives 100 +
    // 200 − 85 = 215, which leaves 85 px on each side of the tab.
    const left = strip.scrollLeft + offset - (strip.clientWidth - tab.offsetWidth) / 2
    // Centring a tab near the start can give a negative position, hence the floor of 0.
    strip.scrollTo({ left: Math.max(0, left), behavior: scrollBehavior() })
  }

  function handleDealStepKey(event: KeyboardEvent, index: number) {
    const count = WHOLESALE_DEAL_STEPS.length
    const next = (index + 1) % count
    // Adding `count` first keeps the result from going negative: with four steps, 0 leads to 3,
    // whereas -1 % 4 is -1 in JavaScript.
    const previous = (index + count - 1) % count
    const target = {
      ArrowRight: next,
      ArrowDown: next,
      ArrowLeft: previous,
      ArrowUp: previous,
      Home: 0,
      End: count - 1,
    }[event.key]
    // Compared with undefined because Home gives 0, which is a valid target. Other keys keep their
    // default, so Tab moves on and Enter or Space still clicks the button.
    if (target === undefined) return
    // Keeps the arrows, Home and End from scrolling the page as well.
    event.preventDefault()
    selectDealStep(target)
  }

  // An index past the end gives undefined, and the panel then shows no label, body or foot.
  const shownDocument = DOCUMENTS[selected]
  return (
    <div className="mv-reveal">
      <div
        ref={stripRef}
        role="tablist"
        aria-label="The four stages of a wholesale deal"
        className="wh-flow -m-1.5 grid grid-cols-[repeat(4,minmax(230px,1fr))] gap-3 overflow-x-auto p-1.5"
      >
        {WHOLESALE_DEAL_STEPS.map(({ n, h, p, tag }, index) => {
          // Only the selected tab is in the Tab order; the arrow keys lead to the others. The
          // element ids below are fixed strings, so a page can hold this component only once.
          const on = index === selected
          return (
            <button
              key={n}
              type="button"
              role="tab"
              id={`wh-step-${index}`}
              aria-selected={on}
              aria-controls="wh-doc"
              tabIndex={on ? 0 : -1}
              onClick={() => selectDealStep(index)}
              onKeyDown={(event) => handleDealStepKey(event, index)}
              className={clsx(
                'flex flex-col items-start gap-2 rounded-2xl border bg-white p-5 text-left motion-safe:transition-colors',
                on ? 'border-(--lp-blue)' : 'border-(--lp-line)',
              )}
            >
              <span className="mb-1 flex w-full items-center gap-3 after:h-px after:flex-1 after:bg-(--lp-line)">
                <span
                  className={clsx(
                    'lp-mono grid size-8 place-items-center rounded-full text-sm',
                    on ? 'bg-(--lp-blue) text-white' : 'bg-(--lp-surface-2)',
                  )}
                >
                  {n}
                </span>
              </span>
              <span className="lp-h4">{h}</span>
              <span className="lp-small mb-2">{p}</span>
              <span className={clsx('lp-tag mt-auto', on ? 'lp-tag--blue' : 'lp-tag--gray')}>{tag}</span>
            </button>
          )
        })}
      </div>
      <div
        id="wh-doc"
        role="tabpanel"
        aria-live="polite"
        aria-labelledby={`wh-step-${selected}`}
        tabIndex={-1}
        className="lp-frame mx-auto mt-8 max-w-3xl"
      >
        <div className="lp-frame-bar flex-wrap py-2">
          <b className="text-(--lp-ink)">Riverside Cafés</b>· illustrative buyer
          <span className="lp-tag lp-tag--blue ml-auto">{WHOLESALE_DEAL_DOC_TAGS[selected]}</span>
        </div>
        <div className="flex min-h-64 flex-col gap-3 p-5 text-[15px] md:p-8">
          <p className="lp-caption flex justify-between">
            <span>{shownDocument?.label}</span>
            {shownDocument?.number}
          </p>
          {shownDocument?.body}
          <p className="lp-small mt-auto pt-3">{shownDocument?.foot}</p>
        </div>
      </div>
    </div>
  )
}
