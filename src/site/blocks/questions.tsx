/*
 * Lists questions that unfold their answers under a fixed heading. Each item keeps its own open
 * state, so several can be open at once and opening one doesn't close another.
 */
import { ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { SectionHead } from '../kit/section-head'
import { Section } from './section'

/**
 * The answer is in the page only while the item is open; `aria-expanded` tells screen readers
 * which state it is in.
 */
function FaqAccordionItem({ q, a }: { q: string; a: ReactNode }) {
  const [open, setOpen] = useState(false)
  return (
    <div className="lpq-item">
      <button type="button" className="lpq-q" aria-expanded={open} onClick={() => setOpen(!open)}>
        {q}
        <ChevronDown aria-hidden="true" size={16} />
      </button>
      {open && <p className="lpq-a lp-body">{a}</p>}
    </div>
  )
}

/**
 * The question is the React key, so two pairs can't share one.
 */
export function Questions({ pairs }: { pairs: readonly (readonly [string, string])[] }) {
  return (
    <Section>
      <SectionHead center title="Questions" />
      <div className="mv-reveal mx-auto max-w-[820px] border-(--lp-line) border-t">
        {pairs.map(([q, a]) => (
          <FaqAccordionItem key={q} q={q} a={a} />
        ))}
      </div>
    </Section>
  )
}
