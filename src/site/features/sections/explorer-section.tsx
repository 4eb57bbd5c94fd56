/*
 * Lets a visitor browse the platform's features through numbered tabs, each with a panel of tiles.
 * A constant table supplies both tabs and panels, and one selected index in ExplorerSection
 * decides which tab is marked and which panel is not hidden. All panels stay mounted, but the
 * animated chart is mounted just in the selected one, where useDemo passes its canvas to the
 * drawing loop.
 */
import clsx from 'clsx'
import { type ReactNode, type Ref, useId, useState } from 'react'
import { Section } from '../../blocks/section'
import { twoDigits } from '../../blocks/two-digits'
import { ArrowLink } from '../../kit/arrow-link'
import { SectionHead } from '../../kit/section-head'
import { type DemoClock, useDemo } from '../../kit/use-demo'
import { type BarChart, paintBars } from '../../showcase/paint-bars'
import { paintLoop } from '../../showcase/paint-loop'
import { ComingSoonNote } from '../coming-soon-note'

/**
 * One entry yields a button (title and subtitle) and a panel (heading, lead and items), matched by
 * their index in the table.
 */
interface ExplorerTab {
  /**
   * React key for both the button and the panel, so it must be unique in the table.
   */
  title: string
  subtitle: string
  heading: string
  lead: string
  /**
   * Grid classes for md and wider; below that the panel keeps its single column. Tailwind finds
   * classes by scanning the source text, so write them out whole: a name joined from pieces at run
   * time may get no style.
   */
  columns: string
  /**
   * Titles are keys within their panel. A text may hold elements such as a link, but it lands
   * inside a p, so keep it to inline content. The chart flag darkens the tile and adds the bar
   * chart below its text.
   */
  items: { title: string; text: ReactNode; chart?: boolean }[]
}

/**
 * Position matters: it gives the number on the button (index 0 reads as 1, through twoDigits), and
 * the first entry is the one open at the start. The section's title says "five tabs deep", so
 * adding or removing an entry means changing that text as well.
 */
const FEATURE_EXPLORER_TABS: ExplorerTab[] = [
  {
    title: 'Sell',
    subtitle: 'Catalog, checkout & pricing',
    heading: 'Everything it takes to sell',
    lead: 'From the first product to the paid order.',
    columns: 'md:grid-cols-3',
    items: [
      {
        title: 'Catalog & inventory',
        text: 'Products, variants and stock, kept current across every channel.',
      },
      {
        title: 'Checkout & payments',
        text: (
          <>
            A fast checkout with <strong>cards via Stripe (the built-in default)</strong>, PayPal, gift cards
            and split payments. <ComingSoonNote />
          </>
        ),
      },
      {
        title: 'Dynamic pricing',
        text: 'Customer tiers and rules set the price, and leave your base price alone.',
      },
    ],
  },
  {
    title: 'Grow',
    subtitle: 'Discovery, marketing & content',
    heading: 'Grow demand and order value',
    lead: 'Help shoppers find more, and give them a reason to return.',
    columns: 'md:grid-cols-2',
    items: [
      {
        title: 'Smart discovery',
        text: 'Search, filters, and recommendations drawn from what sells together.',
      },
      {
        title: 'Marketing that connects',
        text: 'Customers and orders stay in sync with your email and SMS tools.',
      },
      { title: 'Content', text: 'Write blog posts and lookbooks around your products.' },
      {
        title: 'Marketplace',
        text: (
          <>
            Run many sellers under one storefront, on the same engine.{' '}
            <ArrowLink to="/marketplaces">Learn more</ArrowLink>
          </>
        ),
      },
    ],
  },
  {
    title: 'Understand',
    subtitle: 'Analytics & customer insight',
    heading: "Know exactly what's working",
    lead: 'Your own data, next to the orders it explains.',
    columns: 'md:grid-cols-[1.3fr_1fr]',
    items: [
      {
        title: 'Storefront analytics',
        text: 'Online revenue, orders and top products, day by day.',
        chart: true,
      },
      {
        title: 'Customer insight',
        text: 'See who buys, how often and for how much, and who is drifting away.',
      },
    ],
  },
  {
    title: 'Operate',
    subtitle: 'Returns, accounting & messaging',
    heading: 'Run it without the busywork',
    lead: 'The work behind each order mostly does itself.',
    columns: 'md:grid-cols-2',
    items: [
      {
        title: 'Returns & store credit',
        text: 'Approve a return, and record its refund or credit in the books.',
      },
      { title: 'Accounting that balances itself', text: 'A double-entry ledger that posts as you trade.' },
      { title: 'Customer messaging', text: 'Write to shoppers by email, and keep a record of it.' },
      { title: 'Bring your catalog in', text: 'Import a spreadsheet, or sync from the system you have.' },
    ],
  },
  {
    title: 'Go global & stay yours',
    subtitle: 'Currencies & isolation',
    heading: 'Sell globally, stay yours',
    lead: 'Reach further without giving anything up.',
    columns: 'md:grid-cols-2',
    items: [
      {
        title: 'Global from day one',
        text: 'Each store has a currency, delivery zones and a tax rate of its own.',
      },
      {
        title: 'Your data, walled off',
        text: 'Customer data is never pooled, and stays yours to export or delete.',
      },
    ],
  },
]

/**
 * Sample data for illustration, not taken from any store. It sits outside the component so that
 * successive frames reuse one object. The translucent blue is painted over the dark tile that the
 * chart flag selects.
 */
const ANALYTICS_BARS: BarChart = {
  values: [40, 55, 48, 68, 60, 78, 88],
  gap: 8,
  headroom: 6,
  radius: 3,
  swing: 0.14,
  color: 'rgba(59,130,246,.5)',
}

/**
 * Fits two helpers together: paintLoop supplies a surface and a frame, and paintBars wants the
 * chart between them. Being defined at module level, the function keeps the same identity from one
 * render to the next, which an inline one in AnalyticsChart would not.
 */
const runChart = (canvas: HTMLCanvasElement, clock: DemoClock) =>
  paintLoop(canvas, clock, (surface, frame) => paintBars(surface, ANALYTICS_BARS, frame))

/** Mounted only while its tab is selected, so that no frames run behind the others. */
function AnalyticsChart() {
  // The hook's return value goes straight in as the ref, which is how the canvas reaches runChart.
  return <canvas ref={useDemo(runChart)} className="mt-5 h-[96px] w-full" />
}

/**
 * Takes ref as an ordinary prop, which function components can do from React 19 on, and forwards
 * it to Section. The features page relies on that to scroll here from the hero.
 */
export function ExplorerSection({ ref }: { ref: Ref<HTMLElement> }) {
  // Prefix for the ids that tie each panel to its tab: the second button has the id ending in
  // "-1", and the second panel names it in aria-labelledby. Since useId differs for each instance,
  // two explorers on one page would not clash.
  const id = useId()
  // A zero-based index into the table. Changing it hides one panel and reveals another without
  // unmounting either; the chart is the exception, with its own test against this index, so that
  // leaving "Understand" removes its canvas.
  const [selected, setSelected] = useState(0)
  return (
    <Section ref={ref}>
      <SectionHead
        center
        eyebrow="Explore it yourself"
        title="Every part of the platform, five tabs deep."
        lead="Pick a job, and see what comes with it."
      />
      <div className="feat-explorer mv-reveal">
        <div role="tablist" aria-label="Features explorer" className="feat-tabs">
          {FEATURE_EXPLORER_TABS.map(({ title, subtitle }, index) => (
            <button
              key={title}
              type="button"
              role="tab"
              id={`${id}-${index}`}
              aria-selected={index === selected}
              className={clsx('feat-tab', index === selected && 'on')}
              onClick={() => setSelected(index)}
            >
              <span className="lp-index">{twoDigits(index + 1)}</span>
              <span>
                {title} <small>{subtitle}</small>
              </span>
            </button>
          ))}
        </div>
        {FEATURE_EXPLORER_TABS.map(({ title, heading, lead, columns, items }, index) => (
          <div
            key={title}
            role="tabpanel"
            aria-labelledby={`${id}-${index}`}
            hidden={index !== selected}
            className="lp-card flex flex-col self-stretch md:p-9"
          >
            <h3 className="lp-h3">{heading}</h3>
            <p className="lp-body mt-2">{lead}</p>
            <div className={clsx('mt-7 grid flex-1 grid-cols-1 gap-3', columns)}>
              {items.map((item) => (
                <div
                  key={item.title}
                  className={clsx(
                    'lp-tile p-5',
                    item.chart ? 'lp-card--dark bg-(--lp-dark-2)' : 'bg-(--lp-bg)',
                  )}
                >
                  <h4 className="lp-h4 text-base">{item.title}</h4>
                  <p className="lp-small mt-2">{item.text}</p>
                  {item.chart && index === selected && <AnalyticsChart />}
                </div>
              ))}
            </div>
          </div>
        ))}
      </div>
    </Section>
  )
}
