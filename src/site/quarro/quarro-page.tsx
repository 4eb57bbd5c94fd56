/*
 * Presents Quarro, the storefront generator, from a live-looking demo in the hero to a closing
 * invitation to try it. The page holds no state and calls no hooks; movement and interaction
 * belong to the components it places, chiefly PromptBuildDemo. Short lists at the top feed the
 * repeated parts, and the remaining copy is written in the markup. TryQuarroButton appears in both
 * the demo and the closing card, so the same action is offered at the start and the end.
 */
import { ClosingCard } from '../blocks/closing-card'
import { Hero, HeroPill } from '../blocks/hero'
import { Point, PointGrid } from '../blocks/point-grid'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { ArrowLink } from '../kit/arrow-link'
import { Eyebrow } from '../kit/eyebrow'
import { SectionHead } from '../kit/section-head'
import { PromptBuildDemo } from './prompt-build-demo'
import { TryQuarroButton } from './try-quarro-button'

/**
 * These three prompts are echoed in shorter form in the lead of the section that shows them, so a
 * change here usually calls for one there. Each string is its own React key and must be unique.
 */
const EXAMPLE_PROMPTS = [
  'editorial and image-led, with a lookbook',
  'fast, single-page checkout',
  'a category-filtered marketplace for local makers',
]
/**
 * Five entries fill the five columns of the grid at the lg width; another number would leave a gap
 * or start a second row. The lead above the grid names the same capabilities in prose and should
 * stay in step.
 */
const QUARRO_WIRED_CAPABILITIES = [
  'Live catalog & inventory',
  'Working checkout & payments',
  'Customer accounts',
  'Search & recommendations',
  'Storefront analytics',
]
/**
 * Already in the title and text pairs that PointGrid takes, so the list is passed on without
 * mapping. Three entries match the columns={3} given there.
 */
const QUARRO_AUDIENCES = [
  ['New merchants & founders', 'Be selling within the week, and test your idea with a real store.'],
  ['Agencies', 'Deliver a sophisticated storefront in a fraction of the usual time.'],
  ['Existing merchants', 'Spin up a campaign or seasonal storefront on the store you already run.'],
] as const

export default function QuarroPage() {
  // The demo is passed to Hero as a child, unlike the marketplaces page, which hands its scenes
  // over as the visual prop. Point is used here both inside grids and alone. The capability points
  // get index + 1 as their position, so they count from 1 to 5 in list order, and have a title
  // without text. The final Point, for people who build by hand, has a text but no position,
  // because it stands apart from the audiences above it. Moving an entry in the capability list
  // therefore changes its number too.
  return (
    <SitePage label="Quarro">
      <Hero
        kicker={<HeroPill>Quarro · AI storefront generator</HeroPill>}
        lines={[
          'Describe your store.',
          <>
            Watch it build <Serif>itself.</Serif>
          </>,
        ]}
        lead="Quarro turns a plain description into a working storefront, already connected to your Merovant catalog, checkout and payments. It is made for your store, not picked from a template."
      >
        <PromptBuildDemo />
      </Hero>
      <Section tone="band">
        <div className="lp-split">
          <SectionHead
            className="mb-0"
            eyebrow="Not a template"
            title="Describe the experience, get the storefront."
            lead="With a template builder you work around its limits. Quarro starts from how the store should look and flow: “editorial and image-led”, “a single-page checkout”, “a marketplace for local makers”. To change something, describe the change."
          />
          <ul className="lp-card lp-mono mv-reveal divide-y divide-(--lp-line) py-2 text-sm">
            {EXAMPLE_PROMPTS.map((prompt) => (
              <li key={prompt} className="flex gap-3 py-5">
                <span className="text-(--lp-ink-3)">›</span>
                {prompt}
              </li>
            ))}
          </ul>
        </div>
      </Section>
      <Section tone="dark">
        <SectionHead
          eyebrow="Connected, not a mockup"
          title="Wired to your real business from minute one."
          lead="Every generated storefront runs on your live store: its inventory, checkout, payments, accounts, search and analytics. The hard cases, such as the last unit in stock, are Merovant’s to handle."
        />
        <div className="lp-grid-rules lp-stagger lg:grid-cols-5">
          {QUARRO_WIRED_CAPABILITIES.map((title, index) => (
            <Point key={title} position={index + 1} title={title} />
          ))}
        </div>
      </Section>
      <Section>
        <div className="lp-split">
          <div className="mv-reveal grid justify-items-start gap-5">
            <h2 className="lp-h2">Standard store or marketplace — Quarro knows the difference.</h2>
            <p className="lp-lead">
              Ask for a single store or a marketplace of many sellers, and get the storefront that fits.
            </p>
            <ArrowLink to="/marketplaces">See marketplaces</ArrowLink>
          </div>
          <div className="lp-grid-rules lp-grid-rules--2 lp-stagger">
            <div>
              <Eyebrow plain>Single store</Eyebrow>
              <p className="lp-h4 mt-3">One brand, one catalog, one checkout.</p>
            </div>
            <div>
              <Eyebrow plain>Marketplace</Eyebrow>
              <p className="lp-h4 mt-3">Many sellers, one storefront, one checkout.</p>
            </div>
          </div>
        </div>
      </Section>
      <Section tone="band" narrow>
        <SectionHead
          center
          className="mb-0"
          eyebrow="Real, clean code — not locked platform output"
          title="Yours to keep, change, and own."
          lead="What Quarro writes is yours to publish, edit and extend. It takes away the repetitive setup and leaves you the decisions."
        />
      </Section>
      <Section>
        <SectionHead title="Who it's for" />
        <PointGrid columns={3} points={QUARRO_AUDIENCES} />
        <Point
          className="lp-card lp-card--soft mv-reveal mt-4"
          title="Prefer to build by hand?"
          text="Developers can build any storefront directly against Merovant. Quarro is the fastest path to the same foundation."
        />
      </Section>
      <ClosingCard
        title={
          <>
            From idea to storefront,
            <br />
            in one sitting.
          </>
        }
      >
        <TryQuarroButton />
      </ClosingCard>
    </SitePage>
  )
}
