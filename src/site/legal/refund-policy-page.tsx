/*
 * Supplies the wording of the refund policy and leaves the layout to `LegalDocument`. The sections
 * are built once, when the module loads, and the page component passes them on with the title,
 * date, closing and sibling links. One sentence depends on the deployment: it mentions the status
 * page when an address for it is configured.
 */
import { STATUS_PAGE_URL } from '@/foundation/deployment/platform-addresses'
import { InlineLink, MailLink } from '../blocks/inline-link'
import type { DocumentSection } from '../blocks/numbered-document'
import { LegalDocument } from './legal-document'
import { COMPANY, StatusPageLink } from './legal-pieces'

/**
 * With `STATUS_PAGE_URL` set, the bullet on outages reads “we consider each one recorded on”, then
 * the link and a full stop; when it is empty, “we consider each one.” The space before “recorded”
 * sits inside the condition, so that no gap is left before the full stop. The `cancelling` section
 * makes the same promise as its namesake in the terms, service until the paid period ends, so
 * change the two together.
 */
const REFUND_SECTIONS: DocumentSection[] = [
  {
    id: 'try-it-free',
    heading: 'Try it free before you pay',
    body: (
      <p>
        Opening a store takes no payment details. Use it with your own products before you agree to any fee.
      </p>
    ),
  },
  {
    id: 'non-refundable',
    heading: 'Payments already made are not refunded',
    body: (
      <p>
        A fee for a period that has begun is not refunded, whether or not you used the service in it, except
        in the cases below.
      </p>
    ),
  },
  {
    id: 'cancelling',
    heading: 'Cancelling',
    body: (
      <p>
        Write to <MailLink user="billing" /> before your next period begins. You keep the service until the
        current one ends.
      </p>
    ),
  },
  {
    id: 'plan-changes',
    heading: 'Changing plan mid-period — you get time, not cash',
    body: (
      <p>
        If your plan changes during a period, what you have paid for and not yet used counts as time on the
        new plan. It is not paid out.
      </p>
    ),
  },
  {
    id: 'when-we-do-refund',
    heading: 'When we do put money back',
    body: (
      <>
        <ul>
          <li>
            <strong>Billing errors:</strong> you were charged twice, or the wrong amount.
          </li>
          <li>
            <strong>Your legal rights:</strong> the law entitles you to a refund.
          </li>
          <li>
            <strong>Long outages:</strong> we consider each one
            {STATUS_PAGE_URL && (
              <>
                {' '}
                recorded on <StatusPageLink />
              </>
            )}
            .
          </li>
        </ul>
        <p>
          In any of these cases, write to <MailLink user="billing" />.
        </p>
      </>
    ),
  },
  {
    id: 'customer-refunds',
    heading: 'Refunds to your own customers — a different thing',
    body: (
      <p>
        This policy covers what you pay us. You refund your own shoppers yourself, under your own policy. A
        shopper who wants a refund should ask the store they bought from.
      </p>
    ),
  },
  {
    id: 'chargebacks',
    heading: 'Chargebacks',
    body: (
      <p>
        Please write to us before you dispute a charge with your bank. A mistake is corrected faster that way.
      </p>
    ),
  },
  {
    id: 'how-to-ask',
    heading: 'How to ask us about a charge',
    body: (
      <p>
        Send your store’s name and the date and amount of the charge to <MailLink user="billing" />, but never
        a full card number. We answer as soon as we have looked into it.
      </p>
    ),
  },
  {
    id: 'policy-changes',
    heading: 'Changes to this policy',
    body: (
      <p>We post changes here with a new effective date. They do not apply to payments made before it.</p>
    ),
  },
]

/**
 * The standfirst repeats in bold the rule of the `non-refundable` section, so a change to that
 * rule has to be made in both places.
 */
export default function RefundPolicyPage() {
  // The date carries weight here: the `policy-changes` section says that changes do not apply to
  // payments made before it. New wording under an old date would seem to cover payments that it
  // does not.
  return (
    <LegalDocument
      title="Refund Policy"
      standfirst={
        <>
          Merovant is provided by <strong>{COMPANY}</strong> (“Merovant”, “we”). This policy covers the fees
          you pay us.{' '}
          <strong>Try it first and cancel when you like, but payments already made are not refunded.</strong>
        </>
      }
      effectiveDate="27 July 2026"
      sections={REFUND_SECTIONS}
      closing={{
        heading: 'Question about a charge?',
        body: (
          <p>
            Write to <MailLink user="billing" />. If you have no store yet, you can{' '}
            <InlineLink to="/register/owner">start free</InlineLink>.
          </p>
        ),
      }}
      siblings={[
        { label: 'Terms of Service', to: '/terms' },
        { label: 'Privacy Policy', to: '/privacy' },
      ]}
    />
  )
}
