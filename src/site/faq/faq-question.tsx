/*
 * Draws one question as a button with its answer panel below. It holds no state: the parent passes
 * open and changes it through onToggle. The answer is rendered even while closed; only the class
 * and aria-expanded differ.
 */
import clsx from 'clsx'
import { Plus } from 'lucide-react'
import { InlineLink } from '../blocks/inline-link'
import type { AnswerRun, FaqItem } from './faq-content'

/**
 * Results are placed in an array by map, so the elements need keys; plain strings do not.
 */
function renderRun(run: AnswerRun) {
  if (typeof run === 'string') return run
  if (run.strong) return <strong key={run.text}>{run.text}</strong>
  return (
    <InlineLink key={run.text} to={run.to ?? ''}>
      {run.text}
    </InlineLink>
  )
}

export function FaqQuestion({
  item: { anchor, q, a },
  open,
  onToggle,
}: {
  item: FaqItem
  open: boolean
  onToggle: () => void
}) {
  // A separate prefix, since faq- plus the anchor is already the list item's id and the scroll
  // target of links.
  const panelId = `faq-panel-${anchor}`
  return (
    <li id={`faq-${anchor}`} className={clsx('lp-acc-item scroll-mt-20 lg:scroll-mt-24', open && 'on')}>
      <button
        type="button"
        className="flex w-full items-center justify-between gap-5 py-5 text-left font-medium text-[17px]"
        aria-expanded={open}
        aria-controls={panelId}
        onClick={onToggle}
      >
        {q}
        <Plus aria-hidden="true" size={18} className="flex-none text-(--lp-ink-3)" />
      </button>
      <section id={panelId} aria-label={q} className="lp-acc-panel">
        <div className="overflow-hidden">
          <p className="lp-body pr-9 pb-5">{a.map(renderRun)}</p>
        </div>
      </section>
    </li>
  )
}
