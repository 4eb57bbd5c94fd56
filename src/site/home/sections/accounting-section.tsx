/*
 * Lays out the accounting pitch beside a mock journal. It renders once with an empty entry list
 * and zero figures and keeps no state; the data-demo attributes name the places meant to be filled
 * while the page runs. The name journal is also a key in the table of demonstrations, so the two
 * have to be renamed together.
 */
import { LiveDot } from '../../blocks/mock-ups'
import { Section } from '../../blocks/section'
import { Serif } from '../../blocks/serif'
import { ACCOUNTING_POINTS } from '../home-content'
import { PitchColumn } from './pitch-column'

export function AccountingSection() {
  // The journal's box is rendered without children, so React has nothing in it to reconcile when
  // rows are put in from outside. The figures start at 0 and $0, which is what stands there until
  // something writes to them.
  return (
    <Section>
      <div className="show-split">
        <PitchColumn
          eyebrow="Accounting, built in"
          title={
            <>
              Every sale posts itself. The books just <Serif>balance.</Serif>
            </>
          }
          lead="There is real double-entry bookkeeping under your store. Every money event posts a balanced entry as it happens."
          points={ACCOUNTING_POINTS}
          more="See the books in action"
        />
        <div className="lp-chapter-visual mv-reveal">
          <div className="mb-4 flex items-center gap-2 font-semibold text-[14px]">
            <LiveDot /> Journal · posting live
            <span className="lp-mono ml-auto font-normal text-(--lp-ink-2) text-[12px]">double-entry</span>
          </div>
          {/* As high as three sales, so that an entry never moves the page. */}
          <div data-demo="journal" className="flex min-h-[352px] flex-col gap-2" />
          <div className="mt-3 grid grid-cols-2 gap-2">
            <div className="lp-tile flex flex-col justify-between">
              <div className="show-muted text-[12px]">Entries posted today</div>
              <div data-demo="entries" className="lp-mono font-semibold text-[22px]">
                0
              </div>
            </div>
            <div className="lp-tile">
              <div className="show-muted text-[12px]">Revenue · month to date</div>
              <div data-demo="month-revenue" className="lp-mono show-good font-semibold text-[22px]">
                $0
              </div>
            </div>
          </div>
        </div>
      </div>
    </Section>
  )
}
