/*
 * Describes four jobs a store has to do as chapters of a CapabilityTour, each with a label, a
 * title, text and a mock-up as its visual. Three mock-ups are imported from the showcase; the one
 * for returns is built here from a small table of effects. The module supplies just content, and
 * leaves moving between chapters to CapabilityTour.
 */
import clsx from 'clsx'
import { Section } from '../../blocks/section'
import { CheckIcon } from '../../kit/check-icon'
import { CapabilityTour, type TourChapter } from '../../showcase/capability-tour'
import { CheckoutMock } from '../../showcase/checkout-mock'
import { SearchMock } from '../../showcase/search-mock'
import { SegmentsMock } from '../../showcase/segments-mock'
import { ComingSoonNote } from '../coming-soon-note'

/**
 * The figures are finished strings, so nothing is calculated from them; a change to the refund has
 * to be typed in. The tone colors the figure alone, and the effect doubles as the row's key.
 */
const RETURN_EFFECTS = [
  { effect: 'Refund issued to shopper', figure: '−$128.00', tone: 'text-(--lp-dark-text)' },
  { effect: 'Stock returned to inventory', figure: '+1 unit', tone: 'text-(--lp-blue-light)' },
  { effect: 'Ledger entries posted', figure: 'balanced', tone: 'show-good' },
]

/**
 * Draws one row for each effect. The effect text takes the free width and the figure refuses to
 * shrink, which keeps the figures at the right edge whatever the length of the text.
 */
function ReturnMock() {
  return (
    <div className="show-mock show-mock--dark show-rules py-2">
      <div className="show-row font-semibold">
        Return #1042 · approved <span className="show-muted font-normal text-[13px]">Wool shell</span>
      </div>
      {RETURN_EFFECTS.map(({ effect, figure, tone }) => (
        <div key={effect} className="show-row">
          <CheckIcon />
          <span className="flex-1">{effect}</span>
          <span className={clsx('lp-mono flex-none text-[13px]', tone)}>{figure}</span>
        </div>
      ))}
      <p className="show-muted text-[13px]">
        One approval — the refund, the stock and the books all move together.
      </p>
    </div>
  )
}

/**
 * The visuals are elements created once, when the module loads, and reused by each render; the
 * components behind them run only when the tour renders them. The section's title speaks of four
 * jobs, so the number of chapters and that title must change together. The last chapter sets dark,
 * in keeping with the dark variant of its mock-up.
 */
const FEATURE_TOUR_CHAPTERS: TourChapter[] = [
  {
    label: 'Sell & get paid',
    title: 'Get paid, however they want to pay.',
    text: (
      <>
        At the counter, cards through Stripe stand beside PayPal, gift cards, split payments and promotions,
        in your store’s currency. <ComingSoonNote />
      </>
    ),
    visual: <CheckoutMock lines={{ 'VIP tier price': '−$12.00', 'Gift card applied': '−$25.00' }} />,
  },
  {
    label: 'Know your customers',
    title: 'See who buys what — and market to them.',
    text: 'Profiles, purchase history and segments find your best customers and the ones about to lapse. Profiles and orders sync to your email and SMS tools.',
    visual: <SegmentsMock />,
  },
  {
    label: 'Smart search & recommendations',
    title: 'Search that gets what shoppers mean.',
    text: "Search finds the product, and recommendations carry on from there: similar, bought together, what's next, trending and bundles.",
    visual: <SearchMock />,
  },
  {
    label: 'Run it without the busywork',
    title: 'Returns, books and conversations, handled as you sell.',
    text: 'A return is tracked from the request to its refund. The ledger and the stock correct themselves, and you can write to the shopper without leaving the dashboard.',
    visual: <ReturnMock />,
    dark: true,
  },
]

export function FeaturesTour() {
  return (
    <Section>
      <CapabilityTour
        eyebrow="The capability tour"
        title="Four jobs your store has to do. All four, in one system."
        chapters={FEATURE_TOUR_CHAPTERS}
      />
    </Section>
  )
}
