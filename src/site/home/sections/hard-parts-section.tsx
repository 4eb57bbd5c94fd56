/*
 * Presents the points in HARD_PARTS as a three-column grid under a heading, followed by a dark
 * card with the closing statement.
 */
import { CircleCheck } from 'lucide-react'
import { PointGrid } from '../../blocks/point-grid'
import { Section } from '../../blocks/section'
import { SectionHead } from '../../kit/section-head'
import { HARD_PARTS } from '../../showcase/hard-parts'

export function HardPartsSection() {
  // The tick is decoration, hidden from screen readers, and flex-none stops the long text beside
  // it from squeezing it. The explicit space before the inner span keeps the two sentences apart
  // below the lg breakpoint, where the span runs inline.
  return (
    <Section tone="band">
      <SectionHead
        eyebrow="The engine that protects every sale"
        title="The hard parts of commerce, handled for you."
        lead="The more you sell, the more edge cases you meet. Merovant deals with them, so that you don't have to."
      />
      <PointGrid points={HARD_PARTS} columns={3} />
      <div className="lp-card lp-card--dark mv-reveal mt-4 flex gap-4">
        <CircleCheck size={26} strokeWidth={1.6} aria-hidden="true" className="flex-none text-(--lp-green)" />
        <p className="font-medium text-[17px]">
          One sale is one entry — and stock, accounting, customer history and reports all update themselves.{' '}
          <span className="font-normal text-(--lp-dark-text-2) lg:block">
            That's the difference between a till and an actual commerce engine.
          </span>
        </p>
      </div>
    </Section>
  )
}
