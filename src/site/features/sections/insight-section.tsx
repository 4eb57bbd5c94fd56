/*
 * Makes the case for the platform's reporting: first the interactive HealthCard with an example
 * score, then two feature cards on analytics and on forward-looking reports. HealthCard manages
 * its own hover and pin state, so nothing is passed to it, and the rest is fixed text.
 */
import { Section } from '../../blocks/section'
import { SectionHead } from '../../kit/section-head'
import { FeatureCard } from '../feature-card'
import { HealthCard } from '../health-card'

/**
 * The note under HealthCard tells visitors that its figures are an example, so the two belong
 * together if the section is rearranged. The analytics card's text refers to "the four reports
 * below", meaning its items: adding one makes that count wrong. Four items also put FeatureCard in
 * its two-column layout.
 */
export function InsightSection() {
  return (
    <Section tone="band">
      <SectionHead
        eyebrow="Understand the business"
        title="Know how the business is actually doing — not just what sold."
        lead="A health score, first-party analytics and reports that look ahead, all read from your store's own trading."
      />
      <HealthCard />
      <p className="lp-small mv-reveal mt-4 mb-12 text-[13px]">
        These figures are an example of how the score reads. Your own is computed from your trading.
      </p>
      <div className="mv-reveal grid gap-4 min-[1025px]:grid-cols-2">
        <FeatureCard
          title="First-party storefront analytics"
          text="Online revenue, orders and top products, over today or the last 7, 30 or 90 days. There is no third-party tool to set up, and nothing is sent to one. Visits and searches are not recorded, so the four reports below are not available yet."
          items={{
            'Revenue attribution': 'Which sources bring orders.',
            'Content conversion funnel': 'From a post or lookbook to a purchase.',
            'Search demand': 'What shoppers look for, in their own words.',
            'Searches that found nothing': 'The products you could be stocking.',
          }}
        />
        <FeatureCard
          title="Reports that look forward"
          text="Sales overview, profit analysis, daily reports, trends and seasonality."
          ticks={['Trend detection', '12-month seasonality', 'Anomaly detection', 'Next-period forecast']}
          footer="Customer profiles add lifetime value and eleven RFM segments, each with its own marketing suggestion."
        />
      </div>
    </Section>
  )
}
