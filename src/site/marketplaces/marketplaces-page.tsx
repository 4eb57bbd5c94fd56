/*
 * Assembles the public page about marketplaces, from the hero with its animated scenes down to the
 * closing call to action. Copy that comes in lists is taken from the content module and reshaped
 * here into what PointGrid and TickList accept; the rest is written in place. MarketplaceEconomics
 * and MarketplaceComparison bring their own Section wrappers, so they sit between the page's
 * sections and not inside one. The page keeps no state of its own beyond the ref from
 * useSpotlight.
 */
import { ShieldCheck } from 'lucide-react'
import { ClosingCard } from '../blocks/closing-card'
import { Hero } from '../blocks/hero'
import { InlineLink } from '../blocks/inline-link'
import { PointGrid } from '../blocks/point-grid'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { TickList } from '../blocks/tick-list'
import { CheckIcon } from '../kit/check-icon'
import { Eyebrow } from '../kit/eyebrow'
import { LandingButton } from '../kit/landing-button'
import { SectionHead } from '../kit/section-head'
import { useSpotlight } from '../kit/use-spotlight'
import { MarketplaceComparison } from './marketplace-comparison'
import {
  MARKETPLACE_OPERATOR_FEATURES,
  MARKETPLACE_STEPS,
  SELLER_AUTONOMY_POINTS,
} from './marketplace-content'
import { MarketplaceEconomics } from './marketplace-economics'
import { MarketplaceScenes } from './marketplace-scenes'

export default function MarketplacesPage() {
  // The returned ref goes on the dark card in the operators section. It has to stay attached to
  // that element for the hook to have something to work on.
  const spotlight = useSpotlight()
  // One pair of buttons is used twice, in the hero and in the closing card, so both ends of the
  // page offer the same next steps. React mounts a separate copy at each place. Because the second
  // button uses the on-dark variant, both places need a dark background.
  const actions = (
    <>
      <LandingButton size="lg" to="/contact">
        Start your marketplace
      </LandingButton>
      <LandingButton size="lg" variant="on-dark" to="/faq#cost">
        What it costs
      </LandingButton>
    </>
  )
  // Shared by the two statements under the introduction. It is hidden from assistive technology
  // because the text beside it carries the meaning, and flex-none stops the icon from shrinking
  // when that text wraps.
  const shield = <ShieldCheck aria-hidden="true" size={18} className="mt-1 flex-none text-(--lp-blue)" />
  // Several details below are easy to break. The payment diagram has the role of an image, so its
  // aria-label is read in place of the three lines and must be edited along with them. A feature's
  // footnote is guarded with foot &&, so entries without one get no stray tick. The explicit {' '}
  // pieces keep a space that JSX would otherwise drop at a line break. The last seller point spans
  // both columns from the md width up, which fills the row only while the list has an odd number
  // of items.
  return (
    <SitePage label="Marketplaces">
      <Hero
        dark
        kicker={<Eyebrow>Marketplaces</Eyebrow>}
        lines={[
          <>
            Launch a <Serif>marketplace,</Serif>
          </>,
          'not just a store.',
        ]}
        lead="Bring many sellers under one storefront, with a single checkout that works out each one’s share and a real store for every seller underneath."
        actions={actions}
        visual={<MarketplaceScenes />}
      />
      <Section narrow>
        <SectionHead
          center
          title="One storefront. Many sellers. One checkout."
          lead={
            <>
              Shoppers browse one catalog, fill one cart from several merchants and pay once.{' '}
              <strong>Payments run on Paystack,</strong> by card or M-Pesa in Kenyan shillings, into your own
              account. Each seller’s share and your commission are worked out, and you make the transfers.
            </>
          }
        />
        <div className="lp-grid-rules lp-grid-rules--2 lp-stagger">
          <p className="lp-body flex gap-3">
            {shield}
            <span>
              <strong>Every payout is on record</strong> — sellers see what they are owed and what was paid.
            </span>
          </p>
          <p className="lp-body flex gap-3">
            {shield}
            <span>
              Runs on its <strong>own dedicated, isolated setup</strong> — never co-mingled.
            </span>
          </p>
        </div>
      </Section>
      <Section tone="band">
        <SectionHead
          eyebrow="For operators"
          title="Run the marketplace, not the plumbing."
          lead="Onboarding, payouts, merchandising, advertising and promotions, from one console."
        />
        <div
          ref={spotlight}
          className="lp-card lp-card--dark mv-reveal mb-4 flex flex-col justify-between gap-8 md:p-10 lg:flex-row lg:items-center"
        >
          <div className="grid max-w-xl gap-4">
            <Eyebrow>Signature</Eyebrow>
            <h3 className="lp-h3">One cart, every share worked out</h3>
            <p className="lp-body">
              Each checkout is split between its sellers and your commission as it is placed. Payout cycles
              total what every seller is owed; the transfer itself is made outside Merovant.
            </p>
          </div>
          <div
            role="img"
            aria-label="1 payment → N payouts + your commission"
            className="lp-mono flex flex-wrap gap-x-3 gap-y-1 text-(--lp-dark-text) lg:flex-col lg:text-2xl"
          >
            <b className="text-white">1 payment</b>
            <span>→ N payouts</span>
            <span className="text-(--lp-green)">+ your commission</span>
          </div>
        </div>
        <PointGrid
          columns={4}
          points={MARKETPLACE_OPERATOR_FEATURES.map(([title, text, foot]) => [
            title,
            text,
            foot && (
              <>
                <CheckIcon /> {foot}
              </>
            ),
          ])}
        />
      </Section>
      <MarketplaceEconomics />
      <MarketplaceComparison />
      <Section>
        <div className="lp-split">
          <SectionHead
            className="mb-0"
            eyebrow="For merchants"
            title="Sellers get autonomy, not a thin directory listing."
            lead="Each seller runs a full store, and your marketplace brings them together. They stay in control, and you can’t edit their inventory. They may sell elsewhere at the same time, and those sales stay their own."
          />
          <TickList
            items={SELLER_AUTONOMY_POINTS}
            className="lp-grid-rules lp-grid-rules--2 lp-stagger gap-px text-[15px] *:p-5 md:*:last:col-span-2"
          />
        </div>
      </Section>
      <Section tone="band">
        <SectionHead center title="How it works" />
        <PointGrid
          columns={4}
          className="[&_.lp-index]:text-(--lp-blue)"
          points={MARKETPLACE_STEPS.map(({ h, p }) => [h, p])}
        />
      </Section>
      <Section narrow>
        <SectionHead
          center
          className="mb-6"
          title="Not a stripped-down marketplace mode — the whole platform."
          lead="Every seller has the full store behind their listings: stock, pricing rules, orders, returns, reports and books."
        />
        <p className="lp-body mv-reveal text-center">
          Need the storefront itself?{' '}
          <InlineLink to="/quarro">Quarro can generate a multi-seller marketplace storefront</InlineLink>{' '}
          wired to Merovant.
        </p>
      </Section>
      <ClosingCard
        title={
          <>
            From single store to marketplace —<br />
            same platform.
          </>
        }
        lead="Tell us who will sell with you, and we set it up together."
      >
        {actions}
      </ClosingCard>
    </SitePage>
  )
}
