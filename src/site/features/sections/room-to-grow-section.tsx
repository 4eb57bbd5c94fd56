/*
 * Renders a static section: a heading, then a pair whose first child is the marketplace card and
 * whose second is a grid holding the wholesale and Quarro cards. It takes no props and keeps no
 * state, so the copy changes only by editing the markup. Each card ends in a link to a page of the
 * site.
 */
import { Section } from '../../blocks/section'
import { ArrowLink } from '../../kit/arrow-link'
import { SectionHead } from '../../kit/section-head'
import { FeatureCard } from '../feature-card'

/**
 * The inner grid makes the two smaller cards count as one child of the pair, so a further card
 * belongs inside it unless the pair itself is to get a third child. The marketplace card passes
 * its link as the footer because it also has ticks; the other two pass theirs as children.
 */
export function RoomToGrowSection() {
  return (
    <Section>
      <SectionHead eyebrow="Room to grow" title="The platform grows with the business, not against it." />
      <div className="show-pair lp-stagger">
        <FeatureCard
          lift
          eyebrow="Marketplaces"
          title="One store today, many sellers tomorrow."
          text="One storefront, many sellers, and a single checkout that works out each merchant’s share."
          ticks={[
            'One cart & checkout',
            'Per-seller payouts on record',
            'Commission rules',
            'Sellers keep their own admin',
          ]}
          footer={<ArrowLink to="/marketplaces">Explore marketplaces</ArrowLink>}
        />
        <div className="grid gap-4">
          <FeatureCard
            lift
            eyebrow="Wholesale"
            title="Sell to businesses, on terms."
            text="Your quote becomes an order and is invoiced on net terms, against the buyer's credit limit. Wholesale and retail run side by side in one store."
          >
            <ArrowLink to="/wholesale">See wholesale</ArrowLink>
          </FeatureCard>
          <FeatureCard
            lift
            eyebrow="Quarro"
            title="No storefront yet? Describe it."
            text="Describe your store and get a working storefront, wired to your catalog, checkout and payments."
          >
            <ArrowLink to="/quarro">Meet Quarro</ArrowLink>
          </FeatureCard>
        </div>
      </div>
    </Section>
  )
}
