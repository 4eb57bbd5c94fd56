/*
 * Supplies the wording of the terms of service and leaves the layout to `LegalDocument`. As on the
 * other two policy pages, the sections are a constant built when the module loads, and the
 * component wraps them in a title, standfirst, date, closing and sibling links. The text leans on
 * its neighbours instead of repeating them: it links to the privacy policy for the use of data, to
 * the refund policy for payments and cancelling, and to the FAQ for costs. The operator's name and
 * the status page come from deployment settings.
 */
import { STATUS_PAGE_URL } from '@/foundation/deployment/platform-addresses'
import { InlineLink, MailLink } from '../blocks/inline-link'
import type { DocumentSection } from '../blocks/numbered-document'
import { LegalDocument } from './legal-document'
import { COMPANY, StatusPageLink } from './legal-pieces'

/**
 * The link to `/faq#cost` works as a jump only while the FAQ page has an element with the id
 * `cost`, so renaming that id means editing the `billing` section. In `availability`, the sentence
 * about incidents shows when `STATUS_PAGE_URL` is set; otherwise the paragraph ends at “never
 * interrupted.” Its leading space is inside the condition and has to be explicit, because JSX
 * drops whitespace that contains a line break. The other `{' '}` pieces keep words and links apart
 * for the same reason. Each `id` is distinct within the array and should stay so.
 */
const TERMS_SECTIONS: DocumentSection[] = [
  {
    id: 'parties',
    heading: 'Who these terms are between',
    body: (
      <p>
        These terms are between {COMPANY} and the business that opens a store (“you”). The service is for
        business use only. People you invite use it under your agreement.
      </p>
    ),
  },
  {
    id: 'your-account',
    heading: 'Your account',
    body: (
      <p>
        You must be able to enter a contract for your business. Keep your password and keys to yourself, give
        each team member their own account, and remove access that is no longer needed. You answer for what is
        done in your store.
      </p>
    ),
  },
  {
    id: 'the-service',
    heading: 'What Merovant does',
    body: (
      <p>
        We provide software for running a store. You are the seller: your products, prices, taxes, deliveries
        and dealings with customers are your responsibility.
      </p>
    ),
  },
  {
    id: 'your-data',
    heading: 'Your data stays yours',
    body: (
      <p>
        You own what you put into your store and can export it at any time. We use it to provide the service,
        as the <InlineLink to="/privacy">Privacy Policy</InlineLink> describes.
      </p>
    ),
  },
  {
    id: 'billing',
    heading: 'Plans, billing, and renewals',
    body: (
      <p>
        Any fee, its billing period and how it renews are stated before you agree to pay it, in the{' '}
        <InlineLink to="/faq#cost">answer on costs</InlineLink> or in writing. Payments are subject to the{' '}
        <InlineLink to="/refunds">Refund Policy</InlineLink>.
      </p>
    ),
  },
  {
    id: 'cancelling',
    heading: 'Cancelling, and what happens next',
    body: (
      <p>
        You can cancel at any time by writing to <MailLink user="billing" />. Your store stays available until
        the end of any period you have paid for; export what you need before then. See also the{' '}
        <InlineLink to="/refunds">Refund Policy</InlineLink>.
      </p>
    ),
  },
  {
    id: 'customer-payments',
    heading: 'Payments your customers make',
    body: (
      <p>
        Your customers’ payments at the counter settle in your own account with your payment processor, under
        that processor’s terms. Its fees, refunds and disputes are between you and them. The built-in online
        checkout collects for every store: whoever runs it settles your share with you.
      </p>
    ),
  },
  {
    id: 'acceptable-use',
    heading: 'What you may not do',
    body: (
      <>
        <ul>
          <li>Sell anything unlawful, or mislead your customers.</li>
          <li>Infringe other people’s rights.</li>
          <li>Send messages to people who have not agreed to them.</li>
          <li>Try to reach another store’s data.</li>
          <li>Disrupt or overload the service.</li>
          <li>Resell the service without an agreement with us.</li>
        </ul>
        <p>We may suspend a store that does, and will say why where we can.</p>
      </>
    ),
  },
  {
    id: 'availability',
    heading: 'Availability and support',
    body: (
      <p>
        We work to keep the service available, but cannot promise that it is never interrupted.
        {STATUS_PAGE_URL && (
          <>
            {' '}
            Incidents and planned maintenance are announced on <StatusPageLink />.
          </>
        )}
      </p>
    ),
  },
  {
    id: 'platform-changes',
    heading: 'Changes to the platform',
    body: (
      <p>
        Features are added, changed and sometimes retired. We give reasonable notice before removing something
        you are likely to depend on.
      </p>
    ),
  },
  {
    id: 'third-parties',
    heading: 'Third-party services you connect',
    body: (
      <p>
        A service you connect has terms of its own, and connecting it instructs us to exchange data with it.
        We are not responsible for what it does.
      </p>
    ),
  },
  {
    id: 'our-ip',
    heading: 'Our intellectual property',
    body: (
      <p>
        The platform and its name belong to us or our licensors. You may use it while these terms apply. We
        may act on your feedback without owing anything for it.
      </p>
    ),
  },
  {
    id: 'confidentiality',
    heading: 'Confidentiality',
    body: (
      <p>
        Each of us protects the other’s non-public information, uses it only for this agreement, and discloses
        it only where the law requires.
      </p>
    ),
  },
  {
    id: 'liability',
    heading: 'Liability',
    body: (
      <p>
        As far as the law allows, the service is provided as it is, neither of us is liable for indirect loss,
        and our liability is limited to what you paid us in the twelve months before the claim. Nothing here
        limits liability that cannot lawfully be limited.
      </p>
    ),
  },
  {
    id: 'governing-law',
    heading: 'Governing law and disputes',
    body: (
      <p>
        The law and the courts of the place where we are established apply. Before going to court, write to{' '}
        <MailLink user="legal" /> so that we can try to settle the matter.
      </p>
    ),
  },
  {
    id: 'terms-changes',
    heading: 'Changes to these terms',
    body: (
      <p>
        We post changes here, and tell account owners before an important one takes effect. If you do not
        agree with it, you may cancel.
      </p>
    ),
  },
]

/**
 * The operator is named in the standfirst and again in the `parties` section, where it is one side
 * of the contract. Both read `COMPANY`, so they agree. With no legal name configured, the section
 * says that the terms are between “the operator of this site and the business that opens a store”,
 * which is grammatical but names nobody.
 */
export default function TermsOfServicePage() {
  // The date is plain text, to be changed by hand along with the sections. The closing sends
  // questions about the terms to the `legal` mailbox, the one that `governing-law` names for
  // disputes, and help with a store to `support`; cancelling goes to `billing`, as in the refund
  // policy. The full stop on a line of its own still joins the link before it, since JSX drops the
  // line break between them.
  return (
    <LegalDocument
      title="Terms of Service"
      standfirst={
        <>
          Merovant is provided by <strong>{COMPANY}</strong> (“Merovant”, “we”). These terms say what you can
          expect of us, and what we expect of you, when you run a store here.
        </>
      }
      effectiveDate="27 July 2026"
      sections={TERMS_SECTIONS}
      closing={{
        heading: 'Questions about these terms',
        body: (
          <p>
            Write to <MailLink user="legal" />. For help with your store, write to <MailLink user="support" />
            .
          </p>
        ),
      }}
      siblings={[
        { label: 'Privacy Policy', to: '/privacy' },
        { label: 'Refund Policy', to: '/refunds' },
      ]}
    />
  )
}
