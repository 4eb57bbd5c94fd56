/*
 * Renders the tools section as a group of cards above a grid of platform points. The card headings
 * and texts come from the content module, while the sample account and the stock panel are fixed
 * illustrations written here. A spotlight hook is attached to the dark account card through its
 * ref.
 */
import { Dot, Line, Meter } from '../blocks/mock-ups'
import { Point, PointGrid } from '../blocks/point-grid'
import { Section, SectionNote } from '../blocks/section'
import { Eyebrow } from '../kit/eyebrow'
import { SectionHead } from '../kit/section-head'
import { useSpotlight } from '../kit/use-spotlight'
import { WHOLESALE_PLATFORM_POINTS, WHOLESALE_TOOL_CARDS } from './wholesale-content'

/**
 * Each pair is a channel name, also used as the React key, and the colour of its dot. All three
 * lines show the same "128 in stock", which illustrates the one shared inventory described beside
 * them.
 */
const CHANNELS = [
  ['Website', 'var(--lp-blue)'],
  ['Wholesale', 'var(--lp-green)'],
  ['In store', '#0B7285'],
] as const

export function WholesaleTools() {
  // A hook, so it has to stay at the top level of the component and run on every render.
  const spotlight = useSpotlight()
  // Unpacks by position, so the names hold only while the content list keeps its order of catalog,
  // books, inventory.
  const [catalog, books, inventory] = WHOLESALE_TOOL_CARDS
  // The meter's 37 is the credit line above it worked out by hand: $2,952 of $8,000 is 36.9%,
  // rounded. Change either amount and the percentage must be changed too. The positions 1 to 3 are
  // also given by hand, and the grid below turns numbering off, so the count ends with the cards.
  return (
    <Section tone="band">
      <SectionHead
        eyebrow="The same tools"
        title="Not a stripped-down product — the full platform, shaped for how you sell."
      />
      <div className="lp-bento lp-stagger mb-4">
        <div ref={spotlight} className="lp-card lp-card--dark span-2 lp-split gap-8">
          <div className="grid gap-3">
            <Eyebrow>Buyers, not shoppers</Eyebrow>
            <h3 className="lp-h3">Accounts, credit limits, and terms — instead of one-off checkouts.</h3>
            <p className="lp-body">
              Every buyer has an account that remembers their prices, their terms and what they owe.
            </p>
          </div>
          <div className="grid gap-3 rounded-xl border border-(--lp-dark-line) bg-white/5 p-5 text-sm">
            <Line label="Riverside Cafés" value={<span className="text-(--lp-green)">Net 30</span>} />
            <Line label="Credit used" value="$2,952 of $8,000" className="text-(--lp-dark-text)" />
            <Meter percent={37} />
            <p className="lp-small text-xs">Tier 2 pricing · 14 orders · Verified buyer</p>
          </div>
        </div>
        <Point className="lp-card" position={1} title={catalog[0]} text={catalog[1]} />
        <Point className="lp-card" position={2} title={books[0]} text={books[1]} />
        <div className="lp-card span-2 lp-split gap-8">
          <Point position={3} title={inventory[0]} text={inventory[1]} />
          <div className="grid gap-2 text-sm">
            {CHANNELS.map(([name, colour]) => (
              <Line key={name} boxed icon={<Dot colour={colour} />} label={name} value="128 in stock" />
            ))}
          </div>
        </div>
      </div>
      <PointGrid columns={4} numbered={false} points={WHOLESALE_PLATFORM_POINTS} />
      <SectionNote>
        Made for <strong>suppliers, manufacturers, distributors, and wholesalers</strong> who would rather
        take orders than retype them.
      </SectionNote>
    </Section>
  )
}
