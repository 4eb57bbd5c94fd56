/*
 * Lays out the public page that offers agencies a commerce platform under their own brand and
 * leads them to an application. It keeps no state of its own: the reasons, steps, benefits and
 * questions come as lists from agency-content, while the headlines and the comparison are written
 * in place. Its buttons don't navigate but scroll to a section of the same page. What a visitor
 * types is handled in AgencyApplicationForm alone.
 */
import { ClosingCard } from '../blocks/closing-card'
import { Contrast } from '../blocks/contrast'
import { Hero, HeroPill } from '../blocks/hero'
import { LetterMark, Line } from '../blocks/mock-ups'
import { Point, PointGrid } from '../blocks/point-grid'
import { Questions } from '../blocks/questions'
import { scrollToId } from '../blocks/scroll-to'
import { Section, SectionNote } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { Eyebrow } from '../kit/eyebrow'
import { LandingButton } from '../kit/landing-button'
import { SectionHead } from '../kit/section-head'
import { AgencyApplicationForm } from './agency-application-form'
import { AgencyClientStores } from './agency-client-stores'
import {
  AGENCY_FAQ,
  AGENCY_HOW_IT_WORKS_STEPS,
  AGENCY_PLATFORM_BENEFITS,
  AGENCY_WHY_POINTS,
  SAMPLE_HOSTS,
} from './agency-content'
import { AgencyStory } from './agency-story'
import { AgencySurfaces } from './agency-surfaces'

/**
 * The strings given to scrollToId have to equal the ids of two sections below, `how-it-works` and
 * `apply`. Whoever renames an id must change its button too, or the click finds no target. The
 * sign-in screen in the dark section is only a picture: its fields and its button are plain spans,
 * so they take neither focus nor input, and the address under them comes from SAMPLE_HOSTS.
 */
export default function AgenciesPage() {
  // One element, rendered twice: among the hero's actions and in the closing card. React mounts a
  // separate button at each place, so sharing it is fine, and a change of label or target reaches
  // both. It scrolls to the form instead of submitting anything.
  const apply = (
    <LandingButton size="lg" onClick={() => scrollToId('apply')}>
      Apply to become an agency
    </LandingButton>
  )
  // Put into the hero's lead three times, for brand, domain and prices, so that the emphasis stays
  // the same in each.
  const your = <strong>your</strong>
  // The numbers in the list of steps depend on each other. The circles are 42px high, so the line
  // behind them sits at 21px, through their middle. With five columns the first and last centres
  // lie about 10% from the edges (100 / 5 / 2), which is where the line starts and ends. It gets
  // its height only at the `lg` width, where the steps stand in one row; a sixth step would wrap
  // below it. The white ring keeps the line off the circles. Each step's `n` is also its React key
  // and has to be unique.
  return (
    <SitePage label="Agencies">
      <Hero
        kicker={<HeroPill>For agencies & platform builders</HeroPill>}
        lines={[
          'Launch your own commerce',
          <>
            platform — without <Serif>building</Serif> one.
          </>,
        ]}
        lead={
          <>
            Give clients modern online stores under {your} brand, on {your} domain, at {your} prices. Merovant
            runs underneath, unseen.
          </>
        }
        actions={
          <>
            {apply}
            <LandingButton size="lg" variant="secondary" onClick={() => scrollToId('how-it-works')}>
              See how it works
            </LandingButton>
          </>
        }
        visual={<AgencyStory />}
      />
      <Section tone="dark">
        <div className="lp-split mb-12">
          <SectionHead
            className="mb-0"
            eyebrow="Why run it on MV"
            title={
              <>
                Your brand, your clients, your price — the engine handled and <Serif>out of sight.</Serif>
              </>
            }
          />
          <div className="mv-reveal mx-auto grid w-full max-w-sm gap-3">
            <p className="lp-caption text-(--lp-dark-text-2)">The whole surface is yours</p>
            <div className="lp-card lp-card--dark grid gap-3 text-sm">
              <Line icon={<LetterMark letter="N" />} label="Northwind Studio" className="mb-2" />
              <span className="h-10 rounded-lg bg-white/5" />
              <span className="h-10 rounded-lg bg-white/5" />
              <span className="sc-button">Sign in</span>
              <span className="lp-mono text-center text-(--lp-dark-text-2) text-xs">{SAMPLE_HOSTS.app}</span>
            </div>
          </div>
        </div>
        <PointGrid columns={3} points={AGENCY_WHY_POINTS} />
        <SectionNote>You bring the clients and the brand. We stay out of sight.</SectionNote>
      </Section>
      <AgencySurfaces />
      <Section id="how-it-works" tone="band">
        <SectionHead center eyebrow="Start to steady state" title="How it works" />
        <ol className="lp-stagger relative grid gap-8 before:absolute before:inset-x-[10%] before:top-[21px] before:bg-(--lp-line-strong) md:grid-cols-2 lg:grid-cols-5 lg:before:h-px">
          {AGENCY_HOW_IT_WORKS_STEPS.map(({ n, h, p }) => (
            <li key={n} className="relative flex gap-4 md:flex-col md:items-center md:text-center">
              <span className="lp-index grid size-[42px] flex-none place-items-center rounded-full border border-(--lp-line-strong) bg-white text-sm ring-6 ring-white">
                {n}
              </span>
              <Point title={h} text={p} />
            </li>
          ))}
        </ol>
        <SectionNote>Every client store is the full platform, wearing your brand.</SectionNote>
      </Section>
      <Section narrow>
        <SectionHead
          center
          eyebrow="The case"
          title="Why run your platform on MV instead of building your own."
        />
        <Contrast
          alone={{
            eyebrow: 'Build it yourself',
            title: 'A commerce product to develop and keep alive',
            items: [
              'Years of engineering before the first client can sell',
              'A team to keep the platform running once it exists',
              'Payments, checkout, and catalogs to wire up yourself',
              'Servers to keep alive, and updates that are yours to ship',
              'Your brand waiting on a build instead of signing clients',
            ],
            foot: 'A two-year build · a team to fund · revenue that waits',
          }}
          platform={{
            eyebrow: 'Run it on Merovant',
            title: 'A branded platform in days',
            items: [
              'Launch a branded platform in days and sign clients now',
              'The engine scales, stays reliable, and updates in the background',
              'Your clients never see us — they see you, on your domain',
              'You charge what your service is worth over a simple wholesale rate',
              'Your clients, brand, pricing, and relationships stay yours',
            ],
            foot: 'Invisible infrastructure · visible brand · the spread is yours',
          }}
        />
        <Eyebrow className="mv-reveal mt-16 mb-6">What running a platform here carries</Eyebrow>
        <PointGrid columns={2} points={AGENCY_PLATFORM_BENEFITS} />
      </Section>
      <AgencyClientStores />
      <Section id="apply" tone="band">
        <AgencyApplicationForm />
      </Section>
      <Questions pairs={AGENCY_FAQ} />
      <ClosingCard
        title={
          <>
            Your brand. Your clients.
            <br />
            Our <Serif>engine.</Serif>
          </>
        }
        lead="Tell us who your clients are, and we’ll take it from there."
      >
        {apply}
      </ClosingCard>
    </SitePage>
  )
}
