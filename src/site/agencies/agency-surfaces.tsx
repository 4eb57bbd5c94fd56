/*
 * Shows seven numbered rows, each pairing a claim about what carries the agency's name with a
 * small drawing that illustrates it, then closes with a marketplace alternative. The drawings are
 * built from the shared mock-up blocks and plain styled elements, with hosts taken from
 * SAMPLE_HOSTS so the same invented agency appears throughout. Nothing in them reads live data or
 * responds to input as a form would; the spotlight hook, attached to the dark engine card, is the
 * one piece of behaviour set up here, and the contact link at the end is the one way out.
 */
import { FeatureRow } from '../blocks/feature-row'
import { InlineLink } from '../blocks/inline-link'
import { LetterMark, Line, Panel, WindowBar } from '../blocks/mock-ups'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SectionHead } from '../kit/section-head'
import { useSpotlight } from '../kit/use-spotlight'
import { SAMPLE_HOSTS } from './agency-content'

/**
 * Each name is both the tag's text and its React key, so the names must be distinct. The order is
 * the reading order of the wrapped tags on the dark card.
 */
const ENGINE = ['Storefront', 'Checkout', 'Catalog', 'Orders', 'Payments', 'Customers', 'Stock', 'The books']
/**
 * Drives three sets of blank shapes: the product tiles in the store drawing, the bars of the theme
 * preview's side menu and the tiles in its body. The numbers serve as React keys and are not
 * displayed, so what matters is that there are three of them; changing the length alters all three
 * drawings at once, and two of those sit in three-column grids that would no longer fill a row.
 */
const THREE = [1, 2, 3]

/**
 * The row kickers, 01 to 07, are typed by hand, so moving or adding a FeatureRow means renumbering
 * those below it. Prices, plan names and provider names in the panels are sample text with no link
 * to real settings. The highlighted line in the payment and address panels marks the agency's own
 * entry among the others, while in the plans panel it picks out the middle plan, so the flag
 * carries emphasis and not a fixed meaning.
 */
export function AgencySurfaces() {
  // Called at the top level, as hooks must be, and handed to a single element as its ref. Sharing
  // the same ref with a second card would leave the two competing for it, so another spotlit card
  // needs its own call.
  const spotlight = useSpotlight()
  // A plain function returning markup, used twice in the last row so that the two addresses differ
  // in nothing but the host, which is the point being made: api.northwind.example/v1/feeds/…
  // against api.other.example/v1/feeds/…. The ellipsis is literal text, so neither is a working
  // address. The break-all class lets a long address with no spaces wrap inside the panel instead
  // of pushing it wider.
  const feed = (host: string) => <span className="lp-mono break-all">{host}/v1/feeds/…</span>
  // In the theme preview the body is a three-column grid: the heading bar takes two columns and
  // the button shape one, which completes the first row, and the THREE tiles make the second. The
  // colours there are fixed green variables chosen to fit the quoted sentence, so changing the
  // sentence means changing the classes too. In the access panel the two empty spans stand for a
  // pair of buttons; their size comes from the parent's child selectors and they hold no text or
  // handler. The explicit space before the contact link is needed because JSX drops whitespace at
  // a line break.
  return (
    <Section>
      <SectionHead
        eyebrow="What is yours"
        className="mb-2"
        title={
          <>
            Every surface your clients touch carries <Serif>your</Serif> name.
          </>
        }
      />
      <FeatureRow
        kicker="01 — YOUR BRAND"
        title="Your brand from top to bottom."
        text="The sign-in page, the dashboard and the emails carry your logo and colours, on your own domain."
      >
        <div className="lp-frame text-sm">
          <WindowBar>{SAMPLE_HOSTS.store}</WindowBar>
          <div className="grid gap-3 p-4">
            <Line icon={<LetterMark letter="N" />} label="Harbor Coffee" value="Cart · 2" />
            <p className="lp-caption rounded-lg bg-(--lp-dark) py-9 text-center text-white">
              YOUR CLIENT’S STORE
            </p>
            <div className="grid grid-cols-3 gap-3">
              {THREE.map((key) => (
                <div key={key} className="lp-stripes h-16" />
              ))}
            </div>
            <p className="text-center text-(--lp-ink-3) text-xs">Built by Northwind Studio</p>
          </div>
        </div>
      </FeatureRow>
      <FeatureRow
        kicker="02 — YOUR PRICING"
        title="Your clients, your pricing, your revenue."
        text="You decide what to offer and what it is worth. Bundle the store with your design work and support, and bill it under your own name."
      >
        <Panel
          title="Your plans"
          aside="named by you"
          foot={
            <Line
              label="Paid to your account"
              value={<span className="text-(--lp-green-ink)">every month</span>}
            />
          }
        >
          <Line boxed label="Corner shop" value="$49" />
          <Line boxed highlighted label="High street" value="$129" />
          <Line boxed label="Flagship" value="$349" />
        </Panel>
      </FeatureRow>
      <FeatureRow
        kicker="03 — THE ENGINE"
        title="The whole engine, handled."
        text="Every client gets the same complete system, and every improvement reaches all of them at once."
      >
        <div ref={spotlight} className="lp-card lp-card--dark grid gap-5 text-sm">
          <Line
            label="Running for every client"
            value={<span className="lp-mono text-(--lp-green) text-xs">always on</span>}
          />
          <div className="flex flex-wrap gap-2">
            {ENGINE.map((name) => (
              <span key={name} className="lp-tag bg-white/10 px-3 py-2 text-xs">
                {name}
              </span>
            ))}
          </div>
          <hr className="lp-dark-hairline" />
          <p className="lp-small">Nothing here is yours to build, host, or keep alive.</p>
        </div>
      </FeatureRow>
      <FeatureRow
        kicker="04 — YOUR OWN APPS"
        title="The integration only you have."
        text="Build the connection your market needs and offer it to your clients alone. It stands beside the built-in ones, under your name."
      >
        <Panel title="Your client’s payment settings" foot="Your client sees one list. Yours sits in it.">
          <Line boxed label="Card" value="Built in" />
          <Line boxed highlighted label="Square" value="By Northwind" />
          <Line boxed label="Cash" value="Built in" />
        </Panel>
      </FeatureRow>
      <FeatureRow
        kicker="05 — THE TOOLS THEY CONNECT"
        title="Your clients connect their tools to you."
        text="Register your own app with a provider, and it is your name that asks for access when a client connects their account."
        extra="Advertising accounts at Google and Meta are approved directly with you, and stay off your platform until they are."
      >
        <Panel
          title="What your client sees when they connect"
          foot="Your name on the screen. No mention of anyone else."
        >
          <div className="lp-tile grid gap-5 p-5">
            <Line
              icon={<LetterMark letter="N" />}
              label="Northwind would like access"
              note="to your marketing account"
            />
            <div className="grid grid-cols-2 gap-2 *:h-8 *:rounded-lg">
              <span className="bg-(--lp-line)" />
              <span className="bg-(--lp-blue)" />
            </div>
          </div>
        </Panel>
      </FeatureRow>
      <FeatureRow
        kicker="06 — THE LOOK"
        title="Describe how it should look. See it before anyone else does."
        text="Say it in a sentence and get a theme to preview. Your clients see it only once you publish it."
        extra="A colour too faint to read is refused."
      >
        <Panel>
          <p className="lp-caption">You write</p>
          <p className="lp-serif mb-2 text-2xl">“Deep forest green, calm and roomy, soft corners.”</p>
          <p className="lp-caption">You get, before anyone else sees it</p>
          <div className="flex overflow-hidden rounded-xl border border-(--lp-line)">
            <div className="grid w-1/4 content-start gap-2.5 bg-(--lp-green-ink) p-3">
              {THREE.map((key) => (
                <span key={key} className="h-1.5 rounded-full bg-white/50" />
              ))}
            </div>
            <div className="grid flex-1 grid-cols-3 items-center gap-3 p-4">
              <span className="col-span-2 h-2.5 w-2/3 rounded-full bg-(--lp-line-strong)" />
              <span className="h-6 rounded-lg bg-(--lp-green-ink)" />
              {THREE.map((key) => (
                <span key={key} className="h-16 rounded-xl bg-(--lp-green-wash)" />
              ))}
            </div>
          </div>
        </Panel>
      </FeatureRow>
      <FeatureRow
        kicker="07 — YOUR API, YOUR DOMAIN"
        title="The addresses your clients hand out carry your name."
        text="Product feeds and API addresses travel a long way: into Google, into partners’ systems, into developers’ code. They can be yours too."
        extra="Your own address serves the whole interface, not only the feeds, with documentation and a client library under your name, so a developer who works for your client meets only you."
      >
        <Panel title="What your client pastes into Google" foot="Same feed, same protection. Different name.">
          <Line
            boxed
            className="text-(--lp-ink-3)"
            label="Without your own address"
            note={feed(SAMPLE_HOSTS.foreignApi)}
          />
          <Line boxed highlighted label="With yours" note={feed(SAMPLE_HOSTS.api)} />
        </Panel>
      </FeatureRow>
      <div className="lp-split mv-reveal border-(--lp-line) border-t pt-12">
        <h3 className="lp-h3">Or run a marketplace instead.</h3>
        <p className="lp-body">
          If your clients would do better side by side, give them one storefront and one checkout.{' '}
          <InlineLink to="/contact">Talk to us</InlineLink> about which fits.
        </p>
      </div>
    </Section>
  )
}
