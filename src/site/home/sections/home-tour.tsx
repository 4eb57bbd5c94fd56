/*
 * Feeds CapabilityTour the seven chapters of the home page tour. Each chapter pairs its copy with
 * a visual: three visuals are imported, and the other four are small mock-ups built here from
 * constant tables. The sums in the mock-ups are written out by hand, not calculated, so a change
 * to a table has to be carried through to the totals shown beneath it.
 */
import clsx from 'clsx'
import { Section } from '../../blocks/section'
import { CheckIcon } from '../../kit/check-icon'
import { CapabilityTour, type TourChapter } from '../../showcase/capability-tour'
import { CheckoutMock } from '../../showcase/checkout-mock'
import { SearchMock } from '../../showcase/search-mock'
import { SegmentsMock } from '../../showcase/segments-mock'
import { CHANNELS } from '../home-content'

/**
 * The part serves as both the React key and the data-demo value of its figure, so renaming one
 * also renames the hook in the page. Visitors has no tone, which clsx simply leaves out of the
 * class list.
 */
const TRAFFIC_FIGURES = [
  { part: 'visitors', label: 'Visitors', initial: '0' },
  { part: 'conversion', label: 'Conversion', initial: '0%', tone: 'text-(--lp-blue-light)' },
  { part: 'week-revenue', label: 'Revenue', initial: '$0', tone: 'show-good' },
]

/**
 * The total in LedgerMock is fixed text that has to match these rows: 142.00 − 4.41 − 32.00 +
 * 11.36 = 116.95. The sales tax also appears as $11.36 in the checkout chapter, so change the two
 * together. Each entry is a key and must be unique.
 */
const LEDGER = [
  { entry: 'Sale #1042', account: 'Sales revenue', amount: '+$142.00' },
  { entry: 'Card fee', account: 'Processing', amount: '−$4.41', tone: 'show-muted' },
  { entry: 'Return #0987', account: 'Store credit issued', amount: '−$32.00', tone: 'text-(--lp-amber-ink)' },
  { entry: 'Sales tax', account: 'Tax payable', amount: '+$11.36' },
]

/**
 * Order is priority here: the first row is shown as P1 and marked as the winner, and the rest are
 * muted. Moving another rule to the top changes the winner but not the price that PricingMock
 * prints.
 */
const PRICING_RULES = [
  ['Flash sale · this weekend', '−10%'],
  ['Champions tier', '−15%'],
  ['EU storefront', '+4%'],
  ['Happy hour · 4–6 pm', '−20%'],
]

function TrafficMock() {
  // The chart is an empty canvas and the figures are the initial values from the table, so on its
  // own this shows a week of zeros.
  return (
    <div className="show-mock show-mock--dark">
      <div className="show-row font-semibold">
        Traffic & revenue <span className="lp-mono show-muted font-normal text-[12px]">last 7 days</span>
      </div>
      <canvas data-demo="traffic" className="my-5 h-[130px] w-full" />
      <div className="grid grid-cols-3 gap-3">
        {TRAFFIC_FIGURES.map(({ part, label, initial, tone }) => (
          <div key={part}>
            <div className="show-muted text-[12px]">{label}</div>
            <div data-demo={part} className={clsx('lp-mono font-semibold text-lg sm:text-[22px]', tone)}>
              {initial}
            </div>
          </div>
        ))}
      </div>
    </div>
  )
}

function LedgerMock() {
  // The amount column is 8ch wide and right-aligned, enough for the eight characters of
  // "+$142.00", the longest amount. Every row is a grid of its own, so this fixed width is what
  // keeps the columns lined up from row to row.
  return (
    <div className="show-mock show-rules py-2">
      <div className="lp-caption">Ledger · today</div>
      {LEDGER.map(({ entry, account, amount, tone }) => (
        <div key={entry} className="grid grid-cols-[1fr_1.2fr_auto] gap-3 text-[13.5px]">
          <span className="font-medium">{entry}</span>
          <span className="show-muted">{account}</span>
          <span className={clsx('lp-mono w-[8ch] text-right', tone)}>{amount}</span>
        </div>
      ))}
      <div className="show-row font-semibold">
        <span className="show-good">
          <CheckIcon /> Balanced
        </span>
        <span className="lp-mono">$116.95</span>
      </div>
    </div>
  )
}

/**
 * Shows the moment after one sale: 128 units, the count used elsewhere on the home page, less one
 * leaves 127 on every channel. The grid has four columns, so a fifth entry in CHANNELS would wrap
 * onto a second row.
 */
function StockMock() {
  return (
    <div className="show-mock">
      <div className="show-row font-semibold">
        Wool shell · one unit sold <span className="lp-tag lp-tag--green">In sync</span>
      </div>
      <div className="mt-4 grid grid-cols-4 gap-1 sm:gap-2">
        {CHANNELS.map((channel) => (
          <div key={channel} className="lp-tile px-0 text-center">
            <div className="show-muted text-[10px] sm:text-[12px]">{channel}</div>
            <div className="lp-mono my-1 font-semibold text-[22px]">127</div>
            <div className="lp-mono show-good text-[10px] sm:text-[11px]">−1 · now</div>
          </div>
        ))}
      </div>
    </div>
  )
}

/**
 * Only the winning rule touches the price: 128.00 less 10% is 115.20. The rules don't add up, and
 * a bigger discount lower down, such as the −20% of P4, has no effect. Both prices are fixed text,
 * so a new first rule needs a new result here.
 */
function PricingMock() {
  return (
    <div className="show-mock">
      <div className="show-row mb-3 flex-wrap gap-y-0 font-semibold">
        Wool shell · pricing rules{' '}
        <span className="lp-mono show-muted font-normal text-[12px]">base $128.00</span>
      </div>
      {PRICING_RULES.map(([rule, adjustment], index) => (
        <div
          key={rule}
          className={clsx(
            'show-row rounded-[10px] px-3 py-2.5 text-[13.5px]',
            index === 0 ? 'bg-(--lp-blue-wash) font-medium text-(--lp-blue-deep)' : 'show-muted',
          )}
        >
          <span className="lp-mono text-[12px]">P{index + 1}</span>
          <span className="flex-1">
            {rule} {index === 0 && <span className="lp-tag ml-1 bg-(--lp-blue) py-px text-white">wins</span>}
          </span>
          <span className="lp-mono">{adjustment}</span>
        </div>
      ))}
      <div className="show-row show-foot mt-3 font-semibold">
        <span className="flex-1">Shopper pays</span>
        <s className="lp-mono show-muted font-normal">$128.00</s>
        <span className="lp-mono text-lg">$115.20</span>
      </div>
    </div>
  )
}

/**
 * The elements are created once, when the module loads, but React runs the mock-ups only when it
 * renders them. None of them depends on state, so sharing the same elements between renders does
 * no harm. The traffic chapter alone sets dark, to go with the dark variant of its mock-up. The
 * prices passed to CheckoutMock are ready-formatted strings keyed by their labels.
 */
const HOME_TOUR_CHAPTERS: TourChapter[] = [
  {
    label: 'Sell & get paid',
    title: 'Get paid, however they want to pay.',
    text: 'At the counter, take cards through Stripe, plus PayPal, gift cards and split payments. The online checkout takes cards and M-Pesa, in Kenyan shillings.',
    visual: <CheckoutMock lines={{ Delivery: '$8.40', 'Sales tax': '$11.36' }} />,
  },
  {
    label: 'Know your customers',
    title: 'See who buys what — and market to them.',
    text: 'Profiles, purchase history and segments build themselves as you sell. Profiles and orders sync to your email and SMS tools.',
    visual: <SegmentsMock />,
  },
  {
    label: 'Smart search & recommendations',
    title: 'Search that gets what shoppers mean.',
    text: "Shoppers search and filter your whole catalog. Bought-together, similar and what's-next recommendations take it from there.",
    visual: <SearchMock />,
  },
  {
    label: "See what's working",
    title: 'Storefront analytics, built in.',
    text: 'Online revenue, orders and top products, read from your own sales. Visitor and conversion figures are not available yet.',
    visual: <TrafficMock />,
    dark: true,
  },
  {
    label: 'Handle the hard parts',
    title: 'Returns, messaging, and books that stay balanced.',
    text: 'Settle a return, write to the shopper from their order, and let the accounting keep up by itself.',
    visual: <LedgerMock />,
  },
  {
    label: 'Keep stock honest',
    title: 'One inventory, synced everywhere you sell.',
    text: 'A unit sold at the counter is gone from the website too. Every channel reads the same count.',
    visual: <StockMock />,
  },
  {
    label: 'Price every shopper right',
    title: 'The right price, applied by rule.',
    text: 'Set flash sales, customer tiers and time windows as rules. The highest priority wins, and your base price is never changed.',
    visual: <PricingMock />,
  },
]

export function HomeTour() {
  // The chapters are passed as a module constant, so CapabilityTour gets the same array on every
  // render.
  return (
    <Section tone="band">
      <CapabilityTour
        eyebrow="The platform"
        title="Everything it takes to run a store, working as one."
        chapters={HOME_TOUR_CHAPTERS}
      />
    </Section>
  )
}
