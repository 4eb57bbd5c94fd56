/*
 * Renders the home page section about the assistant: a heading, a grid of points from
 * ASSISTANT_MODES, then two cards side by side. The left card pictures a draft promotion waiting
 * for approval, and the right one lists past workflow runs taken from RUN_LOG. Everything is fixed
 * content, with no state, props or requests, so the cards illustrate the product and don't read
 * from a store.
 */
import clsx from 'clsx'
import { PointGrid } from '../../blocks/point-grid'
import { Section } from '../../blocks/section'
import { Serif } from '../../blocks/serif'
import { SectionHead } from '../../kit/section-head'
import { ASSISTANT_MODES } from '../home-content'

/**
 * Each outcome doubles as the React key of its row, so no two entries may share one; a second
 * "skipped" row would need another key. The tone is a CSS class for the outcome text only, and
 * what stays in the row's normal colour.
 */
const RUN_LOG = [
  { what: 'Rotated 3 in, 2 out — best sellers this week', outcome: 'acted', tone: 'show-good' },
  { what: 'Nothing worth changing; left as is', outcome: 'skipped', tone: 'show-muted' },
  { what: 'Draft promotion prepared on 4 slow movers', outcome: 'awaiting you', tone: 'text-(--lp-blue)' },
]

export function AssistantSection() {
  // Approve and Decline are spans styled as buttons, inside a wrapper with pointer-events-none, so
  // they take neither clicks nor keyboard focus. The day is written into the markup rather than
  // into RUN_LOG: all three rows read "Fri", which fits the "Running weekly" tag above them.
  return (
    <Section tone="band">
      <SectionHead
        center
        className="max-w-[760px]"
        eyebrow="Agentic commerce"
        title={
          <>
            An assistant that doesn't just answer. It <Serif>acts.</Serif>
          </>
        }
        lead="Ask once, set a standing rule or hand over standing authority: it works from your store's real numbers, and whatever moves money waits for your approval."
      />
      <PointGrid points={ASSISTANT_MODES} columns={3} />
      <div className="show-pair lp-stagger mt-4">
        <div className="lp-card show-stack">
          <div className="show-row flex-wrap">
            <h3 className="lp-h4">Prepared for you</h3>
            <span className="lp-tag lp-tag--blue">Draft · needs approval</span>
          </div>
          <div className="lp-tile bg-(--lp-bg) p-4">
            <div className="font-semibold">15% off "Slow movers"</div>
            <div className="show-muted mt-1 text-[13px]">
              12 products with no sales in 90 days · runs 14 days · margin stays above 38%
            </div>
            <div className="pointer-events-none mt-4 flex gap-2">
              <span className="lp-btn lp-btn--primary lp-btn--sm">Approve</span>
              <span className="lp-btn lp-btn--secondary lp-btn--sm">Decline</span>
            </div>
          </div>
          <p className="lp-small mt-auto">
            Promotions, gift cards and pricing rules only ever arrive as drafts.
          </p>
        </div>
        <div className="lp-card lp-card--soft show-stack">
          <div className="show-row flex-wrap">
            <h3 className="lp-h4">Workflow · Featured collection</h3>
            <span className="lp-tag lp-tag--green">Running weekly</span>
          </div>
          <div className="show-rules text-[13.5px]">
            {RUN_LOG.map(({ what, outcome, tone }) => (
              <div key={outcome} className="show-row">
                <span className="lp-index">Fri</span>
                <span className="flex-1">{what}</span>
                <span className={clsx('lp-mono text-[12px]', tone)}>{outcome}</span>
              </div>
            ))}
          </div>
          <p className="lp-small mt-auto">
            Every run is logged with its figures, and can be paused, changed or retired from Settings.
          </p>
        </div>
      </div>
    </Section>
  )
}
