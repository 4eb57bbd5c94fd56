import { PointGrid } from '../../blocks/point-grid'
import { LandingButton } from '../../kit/landing-button'
import { RiseIn } from '../../kit/rise-in'
import { DashboardScreenshot } from '../../showcase/dashboard-screenshot'
import { HeroProof } from '../../showcase/hero-proof'

const FEATURE_PILLARS = [
  ['Catalog & checkout', 'Products, variants, stock and a fast checkout.'],
  ['Payments & pricing', 'Cards, wallets, gift cards and pricing rules per customer.'],
  ['Customers & marketing', 'Profiles and segments that reach your email and SMS tools.'],
  ['Books & analytics', 'Double-entry accounting and first-party analytics.'],
] as const

export function FeaturesHero({ onExplore }: { onExplore: () => void }) {
  return (
    <section className="lp-hero">
      <div className="lp-dots" />
      <div className="lp-container">
        <div className="lp-hero-copy relative z-10 items-center text-center">
          <RiseIn soft className="lp-hero-pill">
            <span className="lp-pill-dot" /> Features
          </RiseIn>
          <h1 className="lp-display">
            <RiseIn as="span" delay={80} className="min-[769px]:block">
              One platform for the
            </RiseIn>{' '}
            <RiseIn as="span" delay={200} className="min-[769px]:block">
              whole business of <span className="lp-serif text-(--lp-blue)">selling.</span>
            </RiseIn>
          </h1>
          <RiseIn as="p" soft delay={340} className="lp-lead max-w-[52ch]">
            Everything you need to run, grow and understand a store, without assembling half a dozen separate
            tools.
          </RiseIn>
          <RiseIn soft delay={440}>
            <div className="lp-hero-ctas justify-center">
              <LandingButton size="lg" to="/register/owner">
                Start free
              </LandingButton>
              <LandingButton size="lg" variant="secondary" onClick={onExplore}>
                Explore the features
              </LandingButton>
            </div>
            <HeroProof
              className="justify-center"
              points={['One source of truth', 'Sell in any currency', 'Your data stays yours']}
            />
          </RiseIn>
        </div>
        <RiseIn soft delay={540} className="my-10 md:my-16">
          <DashboardScreenshot />
        </RiseIn>
        <PointGrid points={FEATURE_PILLARS} columns={4} />
      </div>
    </section>
  )
}
