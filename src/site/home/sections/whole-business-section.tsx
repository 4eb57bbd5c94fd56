/*
 * Makes the case that the platform covers the whole business: a heading, a dashboard screenshot
 * and a grid of four cards. Two wide and two narrow cards share their class strings through
 * constants, and each one pairs a Caption with a small illustration made from the lists below or
 * from StoreRow. Nothing here holds state or loads data.
 */
import clsx from 'clsx'
import { Lock } from 'lucide-react'
import { Section } from '../../blocks/section'
import { Serif } from '../../blocks/serif'
import { twoDigits } from '../../blocks/two-digits'
import { SectionHead } from '../../kit/section-head'
import { DashboardScreenshot } from '../../showcase/dashboard-screenshot'
import { CHANNELS } from '../home-content'

/**
 * The order matters, as each tile is numbered from its position, starting at 1 for Catalog.
 */
const AREAS = ['Catalog', 'Checkout', 'Payments', 'Customers', 'Accounting', 'Reports']
/**
 * Matched to CHANNELS by position, so the first colour goes to the first channel. Reordering the
 * channels moves the colours to other names, and a channel beyond the fourth gets no background
 * from here.
 */
const CHANNEL_COLORS = ['#2563EB', '#10B981', '#0EA5A4', '#7FA7F5']
/**
 * The wide card spans two columns and the narrow one takes a single column. In a three-column grid
 * the order wide, narrow, narrow, wide fills two rows exactly, 2 + 1 and then 1 + 2.
 */
const WIDE_CARD = 'lp-card lp-card--lift span-2 show-split gap-8'
const NARROW_CARD = 'lp-card lp-card--lift flex flex-col justify-between gap-6'

function Caption({ title, text }: { title: string; text: string }) {
  return (
    <div>
      <h3 className="lp-h3 mb-2 text-[21px]">{title}</h3>
      <p className="lp-small">{text}</p>
    </div>
  )
}

/**
 * Leaving out yours gives the muted "Another store" row. The lock and the ISOLATED label appear in
 * both forms, since the separation applies to every store, and text-inherit makes the label take
 * the colour of its row.
 */
function StoreRow({ yours = false }: { yours?: boolean }) {
  return (
    <div
      className={clsx(
        'lp-tile show-row text-[14px]',
        yours
          ? 'border-(--lp-blue-line) bg-(--lp-blue-wash) font-semibold text-(--lp-blue-deep)'
          : 'show-muted',
      )}
    >
      <Lock size={14} aria-hidden="true" />
      <span className="flex-1">{yours ? 'Your store' : 'Another store'}</span>
      <span className="lp-caption text-[10px] text-inherit">ISOLATED</span>
    </div>
  )
}

export function WholeBusinessSection() {
  // The narrow cards put the illustration before the Caption and the wide ones after it;
  // justify-between then pushes the two parts of a narrow card to its top and bottom edges. Every
  // channel shows the same 128 in stock, because the card illustrates one shared inventory, so the
  // count is written once inside the loop. The dense grid flow lets a later card move up into a
  // gap when the spans don't fit a row.
  return (
    <Section>
      <SectionHead
        center
        className="max-w-[860px]"
        eyebrow="The whole business"
        title={
          <>
            Most platforms give you a storefront. We give you the <Serif>whole business</Serif> behind it.
          </>
        }
        lead="Running a store usually takes five tools and a spreadsheet. Merovant runs all of it in one place, and connects to the storefront and the tools you already use."
      />
      <div className="mv-reveal">
        <DashboardScreenshot />
      </div>
      <div className="lp-bento lp-stagger mt-10 grid-flow-dense md:mt-16">
        <div className={WIDE_CARD}>
          <Caption
            title="Everything in one place"
            text="A product, a customer and a sale each exist once. Change one anywhere and the rest of the business already knows."
          />
          <div className="grid grid-cols-2 gap-2">
            {AREAS.map((area, index) => (
              <div key={area} className="lp-tile bg-(--lp-bg) font-medium text-[14px]">
                <div className="lp-index mb-1 text-(--lp-blue)">{twoDigits(index + 1)}</div>
                {area}
              </div>
            ))}
          </div>
        </div>
        <div className={NARROW_CARD}>
          <div className="show-rules -mt-2 text-[13.5px]">
            {CHANNELS.map((channel, index) => (
              <div key={channel} className="show-row py-2">
                <span className="show-dot" style={{ background: CHANNEL_COLORS[index] }} />
                <span className="flex-1 font-medium">{channel}</span>
                <span className="lp-mono show-muted text-[12px]">128 in stock</span>
              </div>
            ))}
          </div>
          <Caption
            title="Sell anywhere"
            text="One inventory behind your website, app, social channels and marketplaces."
          />
        </div>
        <div className={NARROW_CARD}>
          <div className="lp-mono grid grid-cols-5 gap-2 text-(--lp-blue)">
            {['$', '£', '€', '¥', 'A$'].map((sign) => (
              <span key={sign} className="lp-tile grid aspect-square place-items-center bg-(--lp-bg) p-0">
                {sign}
              </span>
            ))}
          </div>
          <Caption
            title="Global from day one"
            text="Each store has a currency, delivery zones and a tax rate of its own."
          />
        </div>
        <div className={WIDE_CARD}>
          <Caption
            title="Your data stays yours"
            text="Each store is walled off from every other. Your data is never pooled, and it is yours to export or delete."
          />
          <div className="grid gap-2">
            <StoreRow yours />
            <StoreRow />
            <StoreRow />
          </div>
        </div>
      </div>
    </Section>
  )
}
