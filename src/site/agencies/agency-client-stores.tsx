/*
 * Draws two page sections from fixed copy, with no props, state or requests. The longer lists
 * arrive as title and text pairs from the agency content constants, while the headings, retail and
 * wholesale lists and mock shop figures are written in the markup. The first section sets a
 * feature list beside an invented store dashboard, followed by one numbered card for each growth
 * point. The second compares retail with wholesale and ends on how the two can trade with each
 * other. Because it is all static, each render gives the same output, and a change of wording is
 * an edit here or in the constants.
 */
import clsx from 'clsx'
import { LetterMark, Line, Meter, Panel, Stat } from '../blocks/mock-ups'
import { Point } from '../blocks/point-grid'
import { Section, SectionNote } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { TickList } from '../blocks/tick-list'
import { Eyebrow } from '../kit/eyebrow'
import { SectionHead } from '../kit/section-head'
import { AGENCY_CLIENT_GROWTH_POINTS, AGENCY_CLIENT_STORE_FEATURES } from './agency-content'

/** What an agency's clients get, and the ways they sell. */
export function AgencyClientStores() {
  // The first grid is laid out for four columns at the lg width: two span-2 cards make one row of
  // 2 + 2, and the growth points make the next as 1 + 1 + 2, which is why index 2 alone gets
  // span-2. A fourth growth point would break that sum. The meter's 77 is worked out by hand from
  // the score above it: (724 - 300) / (850 - 300) is 424 / 550, or about 77 percent, so change
  // both together. TickList is handed title and text pairs in the first section but plain strings
  // in the second, so it has to accept both shapes.
  return (
    <>
      <Section tone="band">
        <SectionHead
          eyebrow="The full platform"
          title={
            <>
              Not a stripped-down product — every client gets the <Serif>full</Serif> platform.
            </>
          }
        />
        <div className="lp-bento lp-stagger lg:grid-cols-4">
          <div className="lp-card lp-card--soft span-2">
            <Eyebrow>What every client store includes</Eyebrow>
            <TickList
              items={AGENCY_CLIENT_STORE_FEATURES}
              className="mv-grid2 mt-6 grid-cols-2 gap-5 text-[15px]"
            />
          </div>
          <Panel
            className="span-2 justify-between"
            title={
              <>
                <LetterMark letter="N" />
                Harbor Coffee
              </>
            }
            aside="Today"
            foot="Their store. Your platform."
          >
            <div className="mv-grid2 grid flex-1 grid-cols-2 gap-2.5">
              <Stat label="Sales today" value="$1,284" />
              <Stat label="Orders" value="38" />
              <Stat label="In stock" value="412" />
              <Stat label="Customers" value="1,940" />
            </div>
            <div className="lp-tile grid gap-3">
              <Line
                label="Business Health"
                value={<span className="lp-figure text-(--lp-green-deep)">724</span>}
              />
              <Meter percent={77} colour="var(--lp-green)" />
              <p className="text-(--lp-ink-3) text-xs">Scored 300–850 from their own trading history</p>
            </div>
          </Panel>
          {AGENCY_CLIENT_GROWTH_POINTS.map(([title, text], index) => (
            <Point
              key={title}
              position={index + 1}
              title={title}
              text={text}
              className={clsx('lp-card', index === 2 && 'span-2')}
            />
          ))}
        </div>
        <SectionNote>
          For{' '}
          <strong>web agencies, platform builders, franchises and buying groups, and SaaS companies</strong>{' '}
          that want to offer commerce to their own clients, under their own brand.
        </SectionNote>
      </Section>
      <Section>
        <SectionHead
          eyebrow="Retail and wholesale"
          title={
            <>
              Your clients don’t all sell the <Serif>same</Serif> way.
            </>
          }
          lead="Some sell to shoppers, some to businesses, and some to both. One platform serves them all."
        />
        <div className="lp-grid-rules lp-grid-rules--2 lp-stagger *:grid *:content-start *:gap-4">
          <div>
            <Eyebrow plain className="text-(--lp-ink-3)">
              Retail
            </Eyebrow>
            <h3 className="lp-h3">Selling to shoppers</h3>
            <p className="lp-body">One catalog and one stock count, at the counter and online.</p>
            <TickList
              colour="#9AA1AD"
              items={[
                'Online checkout + counter till',
                'Gift cards and store credit',
                'Returns, refunds, exchanges',
              ]}
            />
          </div>
          <div>
            <Eyebrow plain>Wholesale</Eyebrow>
            <h3 className="lp-h3">Selling to businesses</h3>
            <p className="lp-body">Accounts, agreed prices and invoices, from the same store.</p>
            <TickList
              items={[
                'Quote → purchase order → invoice',
                'Per-buyer pricing and credit limits',
                'Net 15 / 30 / 60 terms',
              ]}
            />
          </div>
        </div>
        <div className="lp-card mv-reveal mt-4 grid gap-6">
          <h3 className="lp-h3">Two ways a client starts selling wholesale</h3>
          <div className="mv-grid2 grid grid-cols-2 gap-6">
            <Point
              position={1}
              title="A client already trading with you"
              text="They apply to add wholesale, and keep their catalog, customers and books."
            />
            <Point
              position={2}
              title="A business that sells wholesale already"
              text="It joins your platform as a wholesaler from its first day."
            />
          </div>
          <p className="lp-small border-(--lp-line) border-t pt-5">
            The checks are published, and you collect them your own way. An application goes forward only when
            it is complete; what is missing is asked for, not declined.
          </p>
        </div>
        <div className="lp-split mv-reveal mt-14">
          <h3 className="lp-h3">And your wholesalers can sell to your retailers.</h3>
          <p className="lp-body">
            With both kinds of client on your platform, one can source from the other without leaving it.
          </p>
        </div>
      </Section>
    </>
  )
}
