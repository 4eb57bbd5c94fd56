/*
 * Renders the public downloads page: a card for each platform, what the apps add over a browser,
 * notes on installing, and a closing call to register. The cards are driven by APP_RELEASES, which
 * latestReleases reduces to one entry per platform before DownloadCard draws it. The page keeps no
 * state and fetches nothing, so publishing a build means editing the release list, not this
 * markup.
 */
import { ClosingCard } from '../blocks/closing-card'
import { Point } from '../blocks/point-grid'
import { Section } from '../blocks/section'
import { SitePage } from '../blocks/site-page'
import { Eyebrow } from '../kit/eyebrow'
import { LandingButton } from '../kit/landing-button'
import { RiseIn } from '../kit/rise-in'
import { SectionHead } from '../kit/section-head'
import {
  APP_RELEASES,
  type AppRelease,
  DOWNLOAD_PLATFORM_BLURBS,
  DOWNLOAD_PLATFORM_LABELS,
  formatReleaseSize,
  latestReleases,
} from './app-releases'

/**
 * Pairs of a bold opening sentence and the text that follows it. The opening sentence is also the
 * React key, so no two pairs may start with the same one.
 */
const BEFORE_YOU_INSTALL = [
  [
    'You sign in with the account you already have.',
    'It is the same store, with the same data and the same people.',
  ],
  [
    'Updates come from this page.',
    'Download the new version and install it over the old one. Your account and settings stay.',
  ],
  [
    'Your device may warn you the first time.',
    'The apps come straight from us rather than from an app store, so it may ask you to confirm.',
  ],
  ['You need a connection.', 'The apps work with your store live.'],
]

/**
 * The url alone decides which of two forms the card takes. With one, it shows the button and the
 * version; without one, it shows "Not available yet." and ignores version and size, which is how a
 * platform can be listed before it has a build. The label and blurb are looked up by platform and
 * appear in both forms.
 */
function DownloadCard({ release: { platform, url, version, sizeBytes } }: { release: AppRelease }) {
  // Undefined for a null or zero size, and the separator is then left out too. Version 1.2.0 with
  // 10.5 MB reads "Version 1.2.0 · 11 MB"; with no size it reads "Version 1.2.0".
  const size = formatReleaseSize(sizeBytes)
  return (
    <div className="flex flex-col items-start gap-2">
      <h2 className="lp-h4">{DOWNLOAD_PLATFORM_LABELS[platform]}</h2>
      <p className="lp-small mb-auto pb-4">{DOWNLOAD_PLATFORM_BLURBS[platform]}</p>
      {url && (
        <LandingButton size="sm" variant="secondary" href={url}>
          Download
        </LandingButton>
      )}
      <p className="lp-index">
        {url ? `Version ${version}${size ? ` · ${size}` : ''}` : 'Not available yet.'}
      </p>
    </div>
  )
}

/**
 * The platform can serve as the key of a card because latestReleases returns at most one release
 * for each. The cards use h2 headings, so they sit directly under the h1 of the first section
 * head.
 */
export default function DownloadsPage() {
  return (
    <SitePage label="Downloads">
      <Section tight>
        <RiseIn soft>
          <Eyebrow plain className="mb-5 justify-center">
            Apps
          </Eyebrow>
        </RiseIn>
        <SectionHead
          center
          as="h1"
          title="Your store, on the counter and in your pocket"
          lead="One account everywhere: the till on a computer, stock on your phone. Until there is an app for your device, it runs in your browser."
        />
        <RiseIn soft delay={260}>
          <img
            src="/branding/mv-phone-mockup.jpg"
            alt=""
            width={1040}
            height={1040}
            decoding="async"
            className="mx-auto w-full max-w-[480px] rounded-[28px]"
          />
        </RiseIn>
        <div className="lp-grid-rules lp-grid-rules--4 mv-reveal mt-14">
          {latestReleases(APP_RELEASES).map((release) => (
            <DownloadCard key={release.platform} release={release} />
          ))}
        </div>
      </Section>
      <Section tone="band" narrow>
        <SectionHead
          center
          eyebrow="What the apps add"
          title="Two things a web browser cannot do"
          lead="These two wait for an app. Everything else works the same in a browser."
        />
        <img
          src="/branding/mv-app-preview.png"
          alt=""
          width={1200}
          height={1000}
          loading="lazy"
          className="mx-auto mb-10 w-full max-w-[340px]"
        />
        <div className="lp-grid-rules lp-grid-rules--2 lp-stagger">
          <Point
            title="Print receipts"
            text="Straight to your thermal printer, which also opens the cash drawer, and automatically after every sale if you like. In a browser you download a PDF instead."
          />
          <Point
            title="Scan with your camera"
            text="A phone’s camera finds products, adds them to a sale and counts stock. Barcode scanners keep working everywhere, the desktop app included."
          />
        </div>
      </Section>
      <Section narrow>
        <SectionHead center eyebrow="Before you install" title="A couple of things worth knowing" />
        <div className="lp-stagger grid gap-x-12 gap-y-7 md:grid-cols-2">
          {BEFORE_YOU_INSTALL.map(([first, rest]) => (
            <p key={first} className="lp-body">
              <strong>{first}</strong> {rest}
            </p>
          ))}
        </div>
      </Section>
      <ClosingCard
        title="Not signed up yet?"
        lead="Open your store in the browser. The same account will sign you in to the apps."
      >
        <LandingButton size="lg" variant="on-dark" to="/register/owner">
          Start free
        </LandingButton>
      </ClosingCard>
    </SitePage>
  )
}
