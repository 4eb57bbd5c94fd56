/*
 * Renders the support page as a hero, a document of numbered sections and a closing card that
 * leads to a mail or to the plans. Most of the wording sits in module constants: two lists feed
 * one of the sections, the sections go to `NumberedDocument`, and the page component arranges the
 * blocks around them. It keeps no state and takes no props.
 */
import { mailtoLink } from '@/foundation/deployment/platform-addresses'
import { ClosingCard } from '../blocks/closing-card'
import { Hero } from '../blocks/hero'
import { InlineLink, MailLink } from '../blocks/inline-link'
import { Dash } from '../blocks/mock-ups'
import { type DocumentSection, NumberedDocument } from '../blocks/numbered-document'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { TickList } from '../blocks/tick-list'
import { Eyebrow } from '../kit/eyebrow'
import { LandingButton } from '../kit/landing-button'

/**
 * Has to stand above `SUPPORT_PAGE_SECTIONS`: the JSX there reads it while the module loads, and a
 * `const` declared further down would throw a ReferenceError. Restoring is on this list although
 * the section on deletion lets owners restore many records themselves; support covers what isn't
 * listed for them.
 */
const SUPPORT_CAN_FIX = [
  'Look into your account and see what is actually happening in your store',
  'Re-run a sync or import that failed',
  'Refresh things that have gone stale',
  'Restore something you deleted by mistake',
]
/**
 * Rendered item by item with dashes, where the list above goes through `TickList`. Each text is
 * also the React key, so no two entries may be the same.
 */
const SUPPORT_WILL_NEVER = [
  'Change your plan without you asking',
  'Move money or issue a refund without you confirming',
  'Delete anything',
]

/**
 * Built once when the module loads and reused for every render, so a body can't depend on props or
 * state of the page. Only one entry has a `label`, worded shorter than its heading. Promises such
 * as the 90 days for restoring are plain text and not read from a setting, so they have to be kept
 * in step by hand with what the product does. The explicit space under fair use is needed because
 * JSX drops whitespace at a line's end.
 */
const SUPPORT_PAGE_SECTIONS: DocumentSection[] = [
  {
    id: 'response-times',
    heading: 'Response times',
    body: (
      <>
        <p>
          Every request is confirmed as soon as you send it. Anything that stops you from selling is answered
          first.
        </p>
        <p className="lp-small">
          Where we give you a response time, it is the one we work to, not an upper bound.
        </p>
      </>
    ),
  },
  {
    id: 'how-a-request-is-handled',
    heading: 'How a request is handled',
    body: (
      <>
        <p>
          Raise a request under <strong>Settings → Support</strong> and it is confirmed at once. It is filed
          under your store, so you only have to say what happened.
        </p>
        <p>
          What needs an engineer reaches one. Each request keeps its messages in one thread, and you can
          always write to <MailLink user="support" />. <strong>A person is always reachable.</strong>
        </p>
      </>
    ),
  },
  {
    id: 'what-support-can-do',
    label: 'What support can and cannot do',
    heading: 'What support can and cannot do for you',
    body: (
      <>
        <p>This is a protection, not a limitation.</p>
        <div className="lp-grid-rules lp-grid-rules--2 text-[15px]">
          <div>
            <h3 className="lp-h4 mb-4 text-(--lp-ink)">We can fix things that are safe to repeat</h3>
            <TickList colour="#10B981" items={SUPPORT_CAN_FIX} />
          </div>
          <div>
            <h3 className="lp-h4 mb-4 text-(--lp-ink)">We will never, without you asking</h3>
            <ul className="grid gap-3 text-(--lp-ink-3)">
              {SUPPORT_WILL_NEVER.map((text) => (
                <li key={text} className="flex gap-3">
                  <span>
                    <Dash />
                  </span>
                  {text}
                </li>
              ))}
            </ul>
          </div>
        </div>
      </>
    ),
  },
  {
    id: 'your-data',
    heading: 'Your data, in support',
    body: (
      <p>
        A request concerns your own store and no other. Support works from what you tell us, not by browsing
        your data. There is more in our <InlineLink to="/privacy">privacy policy</InlineLink>.
      </p>
    ),
  },
  {
    id: 'deleted-by-mistake',
    heading: 'Deleted something by mistake?',
    body: (
      <p>
        <strong>Anything deleted in the last 90 days can be restored by you</strong> if it is listed among the
        deleted items under Settings → Support, as products, customers and most other records are. For
        anything else, ask support.
      </p>
    ),
  },
  {
    id: 'agencies',
    heading: 'If you bought through an agency',
    body: (
      <p>
        Your agency is your first line of support, and we stand behind it. You raise requests in the same way,
        and the same response times apply.
      </p>
    ),
  },
  {
    id: 'fair-use',
    heading: 'Fair use',
    body: (
      <p>
        There is a limit to how many <strong>new</strong> requests one store can open in a short period, but{' '}
        <strong>replying on a request you already have is never limited</strong> — an ongoing conversation is
        never blocked.
      </p>
    ),
  },
]

/**
 * Has to be the default export: `SITE_ROUTES` imports this module on demand for `/support` and
 * expects the component under `default`. The contact button asks `mailtoLink` for the same
 * `support` user that `MailLink` names in the sections, so no address is written out here.
 */
export default function SupportPage() {
  return (
    <SitePage label="Support">
      <Hero
        kicker={<Eyebrow>Support</Eyebrow>}
        lines={[
          'Support that actually',
          <>
            gets you <Serif>unstuck</Serif>
          </>,
        ]}
        lead="Ask from inside your dashboard, and find every request you have made in one place."
      />
      <Section tone="band" tight>
        <NumberedDocument sections={SUPPORT_PAGE_SECTIONS} />
      </Section>
      <ClosingCard
        title="Questions before you start?"
        lead="You’ll hear from the same people who answer support requests."
      >
        <LandingButton size="lg" href={mailtoLink('support')}>
          Contact us
        </LandingButton>
        <LandingButton size="lg" variant="on-dark" to="/faq#cost">
          See plans
        </LandingButton>
      </ClosingCard>
    </SitePage>
  )
}
