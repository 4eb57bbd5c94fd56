/*
 * Renders the closing part of the integrations page as three sibling sections: a comparison of
 * extensions with self-run services, a dark section on the store moments that get announced, and a
 * band about granting a tool access. It takes no props and keeps no state, so its output depends
 * just on the constants here and on the imported capability names. Those names are joined into one
 * line of text, so a change to that shared list shows up here without an edit. The announced
 * moments come from a local table, while the rest of the copy is written inline.
 */
import { InlineLink } from '../blocks/inline-link'
import { Dash, Dot, Line, Panel } from '../blocks/mock-ups'
import { Section } from '../blocks/section'
import { CheckIcon } from '../kit/check-icon'
import { Eyebrow } from '../kit/eyebrow'
import { SectionHead } from '../kit/section-head'
import { EXTENSION_CAPABILITIES } from '../showcase/extension-capabilities'

/**
 * Each row is a pair: the first string becomes the label of a Line and the second its note. The
 * first string is also the React key, so two rows must not share it. The array is inferred as
 * string[][], which means the compiler does not notice a row that lacks its second half. The draft
 * row is written out after the mapped ones because it has muted text and a dot in the current text
 * colour instead of blue.
 */
const MOMENTS = [
  ['A promotion goes live', 'the banner appears on the storefront'],
  ['A collection is homepage-ready', 'a “shop by collection” row lands'],
  ['Your first reviews are approved', 'a reviews section shows up'],
  ['A sales channel is connected', 'the catalog starts syncing to it'],
]
/**
 * The auto top margin pushes a column's last block to the bottom, so both rules line up even when
 * one column has less text. This works because the surrounding grid turns its direct children into
 * flex columns; in a plain block parent the margin would have no such effect.
 */
const FOOT = 'mt-auto border-(--lp-line) border-t pt-4'

/** The ways in for tools that aren't built in: extensions, events and connected apps. */
export function BeyondTheList() {
  // One element serves both granted rows of the access panel. React elements are immutable
  // descriptions, so placing the same one twice is fine. The "Nothing else" row takes a Dash
  // instead.
  const tick = <CheckIcon color="#2563EB" size={13} />
  // A fragment keeps the sections as direct siblings in the page, with no wrapper element between
  // them and their parent. The explicit {' '} keeps a space that JSX would drop at the line break.
  // The dark card redefines --lp-ink-3 for its descendants, so that parts which read that variable
  // get the light-on-dark text colour without needing a variant of their own.
  return (
    <>
      <Section>
        <SectionHead
          eyebrow="Beyond the named list"
          title="Not on this page? Bring it anyway."
          lead="These tools are a starting point. Bring a provider of your own, and automate around it."
        />
        <div className="lp-grid-rules lp-grid-rules--2 lp-stagger *:flex *:flex-col *:gap-4">
          <div>
            <Eyebrow plain>Extensions</Eyebrow>
            <h3 className="lp-h3">The path where the platform does the work.</h3>
            <p className="lp-body">
              Use <strong>no-code recipes</strong> or small hosted functions to put your own provider behind a
              capability. The built-in one stays the default until you switch. You can{' '}
              <strong>test a run before you rely on it</strong>, and follow every run in a live log.
            </p>
            <p className="lp-mono text-(--lp-ink-2) text-xs leading-6">
              {EXTENSION_CAPABILITIES.join(' · ')}
            </p>
            <p className={`lp-small ${FOOT}`}>Pick who handles each capability, per store.</p>
          </div>
          <div>
            <Eyebrow plain>Bring your own compute</Eyebrow>
            <h3 className="lp-h3">The path where you keep full control.</h3>
            <p className="lp-body">
              Run a service of your own, in any language, that hears from Merovant through webhooks and
              updates your catalog through the API.
            </p>
            <div className={FOOT}>
              <h4 className="lp-h4">Use your own sign-in, either way</h4>
              <p className="lp-small mt-1">
                Shoppers use the built-in accounts. Signing in with an identity provider of your own is not
                available yet.
              </p>
            </div>
          </div>
        </div>
      </Section>
      <Section tone="dark">
        <div className="lp-split mv-reveal">
          <div className="grid gap-4">
            <Eyebrow>Tools that keep up</Eyebrow>
            <h2 className="lp-h2">Your store grows. The tools around it hear about it.</h2>
            <p className="lp-body">
              Merovant announces the moments when your store grows, so that connected tools can respond.
            </p>
            <p className="lp-body">
              A <strong>draft awaiting your approval stays private</strong> until you approve it.
            </p>
            <p className="lp-body">
              <InlineLink to="/quarro">Quarro</InlineLink> is the flagship example: it listens for these
              moments and proposes the matching storefront upgrade for your approval.
            </p>
          </div>
          <div className="lp-card lp-card--dark divide-y divide-(--lp-dark-line) py-2 [--lp-ink-3:var(--lp-dark-text-2)] *:py-4">
            {MOMENTS.map(([moment, effect]) => (
              <Line key={moment} icon={<Dot square colour="var(--lp-blue)" />} label={moment} note={effect} />
            ))}
            <Line
              className="text-(--lp-dark-text-2)"
              icon={<Dot square colour="currentColor" />}
              label="A draft awaiting your approval"
              note="stays private — nothing is announced"
            />
          </div>
        </div>
      </Section>
      <Section tone="band">
        <div className="lp-split mv-reveal">
          <SectionHead
            className="mb-0"
            eyebrow="Login with MV"
            title="Let a tool connect to your store — on your terms."
            lead="An outside tool asks to connect. You see exactly what it wants, decide what it may access, and can withdraw that at any time."
          />
          <Panel>
            <Line boxed icon={tick} label="Read your catalog" />
            <Line boxed icon={tick} label="Read your orders" />
            <Line boxed icon={<Dash />} label="Nothing else" className="text-(--lp-ink-3)" />
          </Panel>
        </div>
        <p className="lp-small mv-reveal mt-12 flex flex-wrap items-center gap-3 border-(--lp-line) border-t pt-6">
          <span className="lp-tag lp-tag--gray">On the roadmap</span>Wallet express checkout and more regional
          payment methods are coming.
        </p>
      </Section>
    </>
  )
}
