/*
 * Fills the shared Hero block with the features page's opening: headline, two buttons, proof
 * points, a dashboard screenshot and a grid of four pillars. It keeps no state. "Start free" leads
 * to registration, whereas the second button reports its click to the parent through onExplore.
 */
import { Hero } from '../../blocks/hero'
import { PointGrid } from '../../blocks/point-grid'
import { Serif } from '../../blocks/serif'
import { LandingButton } from '../../kit/landing-button'
import { RiseIn } from '../../kit/rise-in'
import { DashboardScreenshot } from '../../showcase/dashboard-screenshot'
import { HeroProof } from '../../showcase/hero-proof'

/**
 * Pairs of title and text. With "as const" TypeScript sees readonly two-item tuples, not arrays of
 * unknown length. The grid below asks for four columns, so a fifth pair would call for another
 * column count.
 */
const FEATURE_PILLARS = [
  ['Catalog & checkout', 'Products, variants, stock and a fast checkout.'],
  ['Payments & pricing', 'Cards, wallets, gift cards and pricing rules per customer.'],
  ['Customers & marketing', 'Segments, and profiles that reach your email and SMS tools.'],
  ['Books & analytics', 'Double-entry accounting and first-party analytics.'],
] as const

/**
 * The hero doesn't know what exploring leads to: the scroll target is a sibling, so the page that
 * holds both supplies the action.
 */
export function FeaturesHero({ onExplore }: { onExplore: () => void }) {
  return (
    <Hero
      kicker={
        <span className="lp-hero-pill">
          <span className="lp-pill-dot" /> Features
        </span>
      }
      lines={[
        'One platform for the',
        <>
          whole business of <Serif>selling.</Serif>
        </>,
      ]}
      lead="Everything you need to run, grow and understand a store, without assembling half a dozen separate tools."
      actions={
        <>
          <LandingButton size="lg" to="/register/owner">
            Start free
          </LandingButton>
          <LandingButton size="lg" variant="secondary" onClick={onExplore}>
            Explore the features
          </LandingButton>
        </>
      }
      proof={
        <HeroProof
          className="justify-center"
          points={['One source of truth', 'Free to open, no card needed', 'Your data stays yours']}
        />
      }
    >
      <RiseIn soft delay={540} className="my-10 md:my-16">
        <DashboardScreenshot />
      </RiseIn>
      <PointGrid points={FEATURE_PILLARS} columns={4} />
    </Hero>
  )
}
