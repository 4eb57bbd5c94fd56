/*
 * Makes the case for the operator's income in two feature rows, commission first and advertising
 * second. The commission row embeds the live CommissionSplitSlider, which keeps its own state,
 * while the advertising row shows a panel of fixed sample figures. The points beside each panel
 * come from the shared content lists, and nothing passes between the two rows.
 */
import { FeatureRow } from '../blocks/feature-row'
import { Panel, Stat } from '../blocks/mock-ups'
import { Section, SectionNote } from '../blocks/section'
import { TickList } from '../blocks/tick-list'
import { SectionHead } from '../kit/section-head'
import { CommissionSplitSlider } from './commission-split-slider'
import { ADVERTISING_POINTS, COMMISSION_POINTS } from './marketplace-content'
import { ProductTile } from './product-tile'

/**
 * The leading *: applies each utility to the direct children of the list, so every item gets its
 * own top rule and padding without a change to TickList. Both rows share the string to look alike.
 */
const RULED = '*:border-(--lp-line) *:border-t *:pt-3'

export function MarketplaceEconomics() {
  // The advertising figures are literals that have to agree with each other: 612 clicks over
  // 14,920 impressions is about 4.1%, the CTR shown. Changing one means working out the others
  // again. Only the first tile is passed sponsored, so the label stands out against two ordinary
  // listings.
  return (
    <Section>
      <SectionHead
        center
        eyebrow="Your economics"
        title="You decide what selling with you costs."
        lead="Commission is worked out on every order. Subscriptions, fulfilment fees and whatever else you charge are yours to agree with your sellers."
      />
      <FeatureRow
        kicker="01 — Commission on every sale"
        title="You earn on every order, automatically."
        text="Set your rate once. It is worked out for each seller’s part of every order, and recorded with it."
        extra={<TickList items={COMMISSION_POINTS} className={RULED} />}
      >
        <CommissionSplitSlider />
      </FeatureRow>
      <FeatureRow
        kicker="02 — Your own ad revenue"
        title="Run your own advertising business."
        text="Sellers want to be seen first. Offer them the best places on your storefront, and keep what they pay for them. The built-in storefront doesn’t show placements yet, so prepare them now and sell them later."
        extra={<TickList items={ADVERTISING_POINTS} className={RULED} />}
      >
        <Panel>
          <p className="lp-tile lp-mono text-[13px]">“warm jacket for autumn hikes”</p>
          <div className="my-2 grid grid-cols-3 gap-3">
            <ProductTile sponsored caption="Atlas · $128" />
            <ProductTile caption="Field · $96" />
            <ProductTile caption="Nori · $74" />
          </div>
          <div className="grid grid-cols-3 gap-2">
            <Stat label="Impressions" value="14,920" />
            <Stat label="Clicks" value="612" />
            <Stat label="CTR" value="4.1%" />
          </div>
        </Panel>
      </FeatureRow>
      <SectionNote>
        Plan seasonal sales across every seller as <strong>marketplace-wide promotions and events</strong>.
        Taking them off at the checkout is not available yet.
      </SectionNote>
    </Section>
  )
}
