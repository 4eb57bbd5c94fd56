/*
 * Builds the top of the home page: the headline, lead and two call-to-action buttons on one side,
 * and a live sales panel on the other. RiseIn wraps the blocks with staggered delays, so the order
 * in which they appear is set by those numbers and not by their place in the markup. The panel
 * shows opening values and marks its changing parts with data-demo; no state is kept here.
 */
import { Play } from 'lucide-react'
import { LiveDot } from '../../blocks/mock-ups'
import { Serif } from '../../blocks/serif'
import { LandingButton } from '../../kit/landing-button'
import { RiseIn } from '../../kit/rise-in'
import { HeroProof } from '../../showcase/hero-proof'
import { wholeDollars } from '../demos/demo-dom'
import { CHANNELS, OPENING_REVENUE } from '../home-content'

/**
 * The revenue text is OPENING_REVENUE passed through wholeDollars, a helper from the demos folder,
 * so the first figure has the format that helper gives. The change starts at +0%, the stock at
 * 128, and the sparkline and order list start empty. The order list has a minimum height of 128px,
 * which holds its space before any order is in it. The currency signs are decoration and hidden
 * from screen readers.
 */
function LiveSalesPanel() {
  return (
    <RiseIn soft delay={260} className="lp-sim">
      <div className="lp-sim-currencies" aria-hidden="true">
        <span>$</span>
        <span>£</span>
        <span>€</span>
      </div>
      <div className="lp-sim-card">
        <div className="flex items-center gap-2 text-[13px]">
          <LiveDot />
          <span className="font-semibold">Live</span>
          <span className="show-muted">· Today</span>
          <span className="lp-tag lp-tag--gray ml-auto">All channels</span>
        </div>
        <div className="show-muted mt-5 text-[13px]">Revenue today</div>
        <div className="lp-mono flex items-baseline gap-3">
          <span data-demo="revenue" className="font-semibold text-[36px] leading-tight tracking-tight">
            {wholeDollars(OPENING_REVENUE)}
          </span>
          <span data-demo="change" className="show-good font-medium text-[13px]">
            +0%
          </span>
        </div>
        <canvas data-demo="sparkline" className="mt-2 h-[84px] w-full" />
        <div className="lp-caption mt-4 mb-2.5">Incoming orders</div>
        <div data-demo="orders" className="flex min-h-[128px] flex-col gap-[7px]" />
      </div>
      <div className="lp-sim-float">
        <span className="lp-tag lp-tag--green lp-sim-badge">In sync</span>
        <div className="show-muted text-[12px]">Wool shell · stock</div>
        <div className="show-muted text-[13px]">
          <span data-demo="stock" className="lp-mono font-semibold text-(--lp-ink) text-[26px] leading-tight">
            128
          </span>{' '}
          units
        </div>
        <div className="mt-2 flex flex-wrap gap-1.5">
          {CHANNELS.map((channel) => (
            <span key={channel} className="lp-tag lp-tag--gray px-1.5 text-[10px]">
              {channel}
            </span>
          ))}
        </div>
      </div>
    </RiseIn>
  )
}

/**
 * The caller decides what "See it in action" does, because the callback is handed straight to the
 * secondary button; the primary one is a plain route to registration.
 */
export function HomeHero({ onSeeItInAction }: { onSeeItInAction: () => void }) {
  // The heading lines use RiseIn as spans, since a heading may hold only inline-level elements,
  // and the block class puts each on its own line. The space between them keeps the sentences
  // apart when the heading is read as text. The delays run 80, 200, 340 and 440 down the copy, and
  // the panel's 260 falls between the second heading line and the lead.
  return (
    <section className="lp-hero">
      <div className="lp-dots" />
      <div className="lp-glow lp-glow--tr" />
      <div className="lp-container lp-hero-grid">
        <div className="lp-hero-copy">
          <RiseIn soft className="lp-hero-pill">
            <span className="lp-pill-dot" /> Commerce platform · Sell anywhere
          </RiseIn>
          <h1 className="lp-display">
            <RiseIn as="span" delay={80} className="block">
              Run your entire store.
            </RiseIn>{' '}
            <RiseIn as="span" delay={200} className="block">
              Sell <Serif>anywhere</Serif> in the world.
            </RiseIn>
          </h1>
          <RiseIn as="p" soft delay={340} className="lp-lead max-w-[52ch]">
            Merovant is the commerce platform that runs everything behind your store — catalog, checkout,
            payments, customers, accounting and analytics — so you can sell at the counter and online from one
            place.
          </RiseIn>
          <RiseIn soft delay={440} className="w-full">
            <div className="lp-hero-ctas">
              <LandingButton size="lg" to="/register/owner">
                Start free
              </LandingButton>
              <LandingButton size="lg" variant="secondary" onClick={onSeeItInAction}>
                <Play size={12} aria-hidden="true" className="fill-current text-(--lp-blue)" /> See it in
                action
              </LandingButton>
            </div>
            <HeroProof
              points={['No code required to start', 'Your data stays yours', 'Free to open, no card needed']}
            />
          </RiseIn>
        </div>
        <LiveSalesPanel />
      </div>
    </section>
  )
}
