/*
 * Presents advertising as two lifted feature cards side by side, one for Facebook and Instagram
 * and one for Google Ads, under a common heading. The content is fixed text handed to FeatureCard,
 * which does the layout; there is no state.
 */
import { Section } from '../../blocks/section'
import { SectionHead } from '../../kit/section-head'
import { FeatureCard } from '../feature-card'

/**
 * Shared by both cards, so the statement about screening can't differ between them. FeatureCard
 * sets it as the last row, below the ticks. A card with a rule of its own would need a separate
 * footer.
 */
const SCREENED = 'Every ad is policy-screened before it serves.'

export function AdvertisingSection() {
  return (
    <Section tone="band">
      <SectionHead
        eyebrow="Run your advertising"
        title="Advertise from the same place you sell."
        lead="Connect an ad account, build campaigns and copy, then set automatic rules or let the ads run within your budget and limits. Results are measured against real orders, in-store sales included."
      />
      <div className="show-pair lp-stagger">
        <FeatureCard
          lift
          title="Facebook & Instagram"
          text="Connecting is one click: your ad account is found and conversion tracking is set up, with no identifiers to copy."
          ticks={[
            'Campaign builder — objectives, ad sets, copy and A/B variants',
            'Sales counted even when cookies are blocked',
            'Real-margin return on ad spend across Google and Meta in one view',
          ]}
          footer={SCREENED}
        />
        <FeatureCard
          lift
          title="Google Ads"
          text="Connect an account, then build campaigns, ad copy and A/B variants without leaving your store."
          ticks={[
            'Automatic rules — pause on low stock, budgets that follow return',
            'Autonomous Marketing within a budget and limits you set',
            'Conversions counted online and in store',
          ]}
          footer={SCREENED}
        />
      </div>
    </Section>
  )
}
