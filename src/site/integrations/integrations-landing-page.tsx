/*
 * Assembles the integrations page from shared blocks, top to bottom: the hero with the interactive
 * hub inside it, two strips of tool names, the chapter tour, the three connection steps, the
 * section on other tools and the closing calls to action. The page itself holds no state; movement
 * and interaction live in the components it places. Its own data is limited to the two chip rows
 * and the steps.
 */
import { Hero, HeroPill } from '../blocks/hero'
import { Dot } from '../blocks/mock-ups'
import { PointGrid } from '../blocks/point-grid'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { ArrowLink } from '../kit/arrow-link'
import { Marquee } from '../kit/marquee'
import { RiseIn } from '../kit/rise-in'
import { SectionHead } from '../kit/section-head'
import { CapabilityTour } from '../showcase/capability-tour'
import { StartFreePanel } from '../showcase/start-free-panel'
import { BeyondTheList } from './beyond-the-list'
import { INTEGRATION_CHAPTERS } from './integration-chapters'
import { IntegrationHub } from './integration-hub'

/**
 * Maps a tool's name to the colour of its dot. The name is the chip's text and its React key, and
 * Object.entries keeps this written order. The "default" tag depends on the exact spelling
 * "Stripe", so renaming that key would drop the tag.
 */
const FIRST_ROW = {
  Stripe: '#635BFF',
  Shopify: '#95BF47',
  PayPal: '#0070BA',
  Klaviyo: '#FF5C35',
  Google: '#4285F4',
  Meta: '#0866FF',
}
/**
 * Needs to keep six entries, like the first row. At a minimum of 186 pixels per chip, six fill at
 * least 1,116 pixels before gaps; a shorter row could leave part of the strip empty.
 */
const SECOND_ROW = {
  Twilio: '#F22F46',
  Resend: '#0B0E14',
  Shippo: '#0B7285',
  Avalara: '#E0651A',
  QuickBooks: '#2CA01C',
  'Google Ads': '#4285F4',
}

/**
 * Each step is a title and its explanation. The const assertion types the rows as fixed pairs
 * instead of arrays of arbitrary length.
 */
const STEPS = [
  ['Pick the tool', 'All connections live in one place in your settings.'],
  ['Sign in to it', 'Authorise it with the account you already have, on a sandbox first where there is one.'],
  ['It stays in sync', 'From then on, data flows by itself.'],
] as const

// Six chips are wide enough to span the strip, so that its loop leaves no gap.
const chips = (tools: Record<string, string>) =>
  Object.entries(tools).map(([name, colour]) => (
    <span key={name} className="lp-chip min-w-[186px] justify-center py-3">
      <Dot colour={colour} />
      {name}
      {name === 'Stripe' && <span className="lp-tag lp-tag--gray py-0">default</span>}
    </span>
  ))

export default function IntegrationsLandingPage() {
  // The two strips run in opposite directions and with different durations, 52 and 58, so they do
  // not move in step. The hub is passed as the hero's child, which keeps it directly below the
  // lead that invites a click on a tool.
  return (
    <SitePage label="Integrations">
      <Hero
        kicker={<HeroPill>Integrations</HeroPill>}
        lines={[
          <>
            Your store, <Serif>connected</Serif> to the
          </>,
          'tools you already run on.',
        ]}
        lead="Merovant stays your single source of truth, plugged into the channels, carriers and services your business uses. Click a tool below to connect it."
      >
        <RiseIn soft delay={480} className="mt-12">
          <IntegrationHub />
        </RiseIn>
      </Hero>
      <Section tone="band" tight>
        <Marquee duration={52}>{chips(FIRST_ROW)}</Marquee>
        <Marquee duration={58} reverse className="mt-3">
          {chips(SECOND_ROW)}
        </Marquee>
      </Section>
      <Section>
        <CapabilityTour
          eyebrow="Out of the box"
          title="The tools Merovant connects to out of the box."
          chapters={INTEGRATION_CHAPTERS}
          framed={false}
        />
      </Section>
      <Section tone="band">
        <SectionHead eyebrow="Connecting a tool" title="Three steps, then it runs itself." />
        <PointGrid columns={3} points={STEPS} />
      </Section>
      <BeyondTheList />
      <Section tight>
        <div className="lp-card mv-reveal flex flex-wrap items-center justify-between gap-5">
          <div>
            <h2 className="lp-h3">No storefront yet?</h2>
            <p className="lp-body mt-2">
              Quarro builds a complete one, already connected to your catalog, checkout and payments.
            </p>
          </div>
          <ArrowLink to="/quarro">Meet Quarro</ArrowLink>
        </div>
      </Section>
      <StartFreePanel title="Connect your stack in minutes." />
    </SitePage>
  )
}
