/*
 * Lays out the wholesale landing page from top to bottom: the hero, the reasons to sell, the
 * sections on how the deal runs, the comparison, the chain and the buyers, then the tools, the
 * questions and a closing call to action. Longer lists come from the content module and go into
 * shared blocks as props, while headings and short notes are written in place because some of them
 * carry markup. The selling and tools parts render their own sections, so they sit directly
 * between the others and are not wrapped again. The page keeps no state; its one handler scrolls
 * down to the section that explains the deal.
 */
import { ClosingCard } from '../blocks/closing-card'
import { Contrast } from '../blocks/contrast'
import { Hero, HeroPill } from '../blocks/hero'
import { PointGrid } from '../blocks/point-grid'
import { Questions } from '../blocks/questions'
import { scrollToId } from '../blocks/scroll-to'
import { Section, SectionNote } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { LandingButton } from '../kit/landing-button'
import { SectionHead } from '../kit/section-head'
import { DealLedger } from './deal-ledger'
import { DealSteps } from './deal-steps'
import {
  WHOLESALE_BUYER_POINTS,
  WHOLESALE_CHAIN_POINTS,
  WHOLESALE_FAQ,
  WHOLESALE_SUPPLY_CHAIN_TIERS,
  WHOLESALE_WHY_POINTS,
} from './wholesale-content'
import { WholesaleSelling } from './wholesale-selling'
import { WholesaleTools } from './wholesale-tools'

/**
 * Takes no props and loads nothing, so what it shows changes with the content lists and the child
 * components. From the dark section down to the tools, neighbouring sections differ in tone: dark,
 * plain, band, plain, band, plain, band. Moving or removing one can leave two of the same tone
 * side by side, and the tones of the selling and tools parts are set in their own files.
 */
export default function WholesalePage() {
  // Built once and placed twice, in the hero and in the closing card, so both calls to action keep
  // the same wording and target. A React element is an immutable description, so rendering it in
  // two places gives two separate buttons.
  const start = (
    <LandingButton size="lg" to="/register/owner">
      Start selling wholesale
    </LandingButton>
  )
  // The secondary hero button finds its target by the id `how-it-works`, which has to stay equal
  // to the id on the section holding the deal steps; nothing checks that the two strings match.
  // The supply chain tiers are mapped to triples because the grid takes its points by position:
  // the retailer becomes 'Retailer', 'Sells to shoppers', 'Buys from a wholesaler'. Column counts
  // are chosen to fit the lists, with four tiers in four columns and six buyer points in three, so
  // a list that grows or shrinks may need another count.
  return (
    <SitePage label="Wholesale">
      <Hero
        kicker={<HeroPill>Wholesale</HeroPill>}
        lines={[
          'Sell wholesale on terms',
          <>
            you both <Serif>agreed</Serif> on.
          </>,
        ]}
        lead="Take orders from the stores you supply, keep your price lists in one place and invoice on terms."
        actions={
          <>
            {start}
            <LandingButton size="lg" variant="secondary" onClick={() => scrollToId('how-it-works')}>
              See how it works
            </LandingButton>
          </>
        }
        visual={<DealLedger />}
      />
      <Section tone="dark">
        <SectionHead
          eyebrow="Why sell on MV"
          title={
            <>
              The quotes, the credit and the invoices, in one place — you bring the <Serif>products.</Serif>
            </>
          }
        />
        <PointGrid columns={3} points={WHOLESALE_WHY_POINTS} />
        <div className="mv-reveal mt-10 grid max-w-3xl gap-6">
          <p className="lp-body">
            Looking up each buyer’s price, checking their credit and writing the invoice are the slow parts of
            wholesale. Here they follow from the order.
          </p>
          <hr className="lp-dark-hairline" />
          <p className="lp-body">
            <strong>Joined through a platform? The retailers are already there.</strong> If you come in
            through a buying group or an agency’s platform, you can sell to its retailers from the start.
          </p>
        </div>
      </Section>
      <WholesaleSelling />
      <Section id="how-it-works" tone="band">
        <SectionHead center eyebrow="The deal, end to end" title="How it works" />
        <DealSteps />
        <SectionNote>
          Your catalog, stock and books live in the same place, so the deal never leaves your store.
        </SectionNote>
      </Section>
      <Section narrow>
        <SectionHead
          center
          eyebrow="The network"
          title="Why sell through MV instead of building your own."
          lead="A wholesale site of your own can take an order. The price, the credit, the invoice and the books are still yours to do."
        />
        <Contrast
          alone={{
            eyebrow: 'On your own site',
            title: 'An order form, and the rest by hand',
            items: [
              'Orders arrive as emails to type in again',
              'Each buyer’s price is looked up in a spreadsheet',
              'Nobody is sure how much credit is left',
              'The books hear of it at the end of the month',
            ],
            foot: 'Typed twice, every time',
          }}
          platform={{
            eyebrow: 'On Merovant',
            title: 'One deal, start to finish',
            items: [
              'Stores you supply order from their own dashboard',
              'The price that you agreed is on the quote and on the order',
              'Every order is checked against the buyer’s credit limit',
              'Stock and books change with the order and its invoice',
            ],
            foot: 'Quote · order · invoice',
          }}
        />
        <SectionNote>
          Keep the buyers you have, on the terms you agreed. The network only adds to them.
        </SectionNote>
      </Section>
      <Section tone="band">
        <SectionHead
          center
          eyebrow="The chain"
          title={
            <>
              Your buyers are businesses. So are your <Serif>suppliers.</Serif>
            </>
          }
          lead="Almost everyone who sells also buys. Wherever you stand in the chain, both happen here."
        />
        <PointGrid
          columns={4}
          points={WHOLESALE_SUPPLY_CHAIN_TIERS.map(({ role, sells, buys }) => [role, sells, buys])}
        />
        <SectionNote>One store trades on both sides.</SectionNote>
        <PointGrid columns={3} className="mt-12" points={WHOLESALE_CHAIN_POINTS} />
      </Section>
      <Section>
        <SectionHead
          center
          eyebrow="Your buyers"
          title={
            <>
              Selling to a business, not a <Serif>person.</Serif>
            </>
          }
          lead="A business has branches, people and rules about who may spend what. Its account has them too."
        />
        <PointGrid columns={3} points={WHOLESALE_BUYER_POINTS} />
        <SectionNote>Set it up once for each buyer, and it runs on its own.</SectionNote>
      </Section>
      <WholesaleTools />
      <Questions pairs={WHOLESALE_FAQ} />
      <ClosingCard
        title={
          <>
            Bring your buyers.
            <br />
            We’ll keep the <Serif>paperwork.</Serif>
          </>
        }
        lead="Set up your wholesale store, add your range and send your first quote."
      >
        {start}
      </ClosingCard>
    </SitePage>
  )
}
