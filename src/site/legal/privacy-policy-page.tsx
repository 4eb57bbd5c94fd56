/*
 * Supplies the wording of the privacy policy and leaves the layout to `LegalDocument`. The
 * sections are one constant, built when the module loads, so a render passes the same array on and
 * does not build the text again. The page component adds what surrounds them: title, standfirst,
 * effective date, closing panel and links to the other two policies. Two sections show their facts
 * through `LegalTable`, and mail addresses come from `MailLink`, which is given just the user
 * part, so no full address is written out here.
 */
import { InlineLink, MailLink } from '../blocks/inline-link'
import type { DocumentSection } from '../blocks/numbered-document'
import { LegalDocument } from './legal-document'
import { COMPANY, LegalTable } from './legal-pieces'

/**
 * Much of this text describes how the software behaves: hashed passwords and codes, encrypted
 * keys, codes by email for sensitive changes, the cookie that marks known devices. None of it is
 * read from settings, not even the 90 days for restoring deleted records, so a change to such
 * behaviour needs a matching edit here. The sentence on web analytics is worded as a condition
 * because it shows whether or not analytics is on. Keep each `id` distinct within the array, and
 * the first cell of each table row distinct within its table, since `LegalTable` uses that cell as
 * the key.
 */
const PRIVACY_SECTIONS: DocumentSection[] = [
  {
    id: 'two-kinds',
    heading: 'The two kinds of people in this policy',
    body: (
      <>
        <p>
          <strong>Merchants</strong> run a store on Merovant, or work in one. We decide how their account data
          is used, and this policy says how.
        </p>
        <p>
          <strong>Shoppers</strong> buy from those stores. The merchant decides how a shopper’s data is used;
          we hold and process it on the merchant’s behalf.
        </p>
      </>
    ),
  },
  {
    id: 'what-we-collect',
    heading: 'What we collect',
    body: (
      <>
        <h3>When you run a store</h3>
        <p>
          Your name, email address and a hash of your password; your business details; and what you enter,
          from products to accounts.
        </p>
        <h3>Automatically</h3>
        <p>
          Sign-in times, a log of changes made in your store, error reports, and your network address, which
          is used to limit abuse.
        </p>
        <h3>Your customers’ data, held for you</h3>
        <p>
          Names, contact and delivery details, orders and messages. Card numbers go to your payment processor
          and are not stored by us.
        </p>
      </>
    ),
  },
  {
    id: 'why-we-use-it',
    heading: 'Why we use it',
    body: (
      <>
        <LegalTable
          head={['Purpose', 'Examples']}
          rows={[
            ['Providing the service', 'Keeping your catalog, recording sales, producing receipts'],
            ['Signing you in', 'Passwords, emailed codes and sessions'],
            ['Security', 'Limiting repeated attempts, keeping the activity log'],
            ['Support', 'Answering your requests and looking into failures'],
            ['Communication', 'Notifications about your store and your account'],
            ['Improvement', 'Finding and fixing errors'],
            ['Legal duties', 'Keeping records that the law requires'],
          ]}
        />
        <p>
          <strong>We do not sell personal data.</strong> We rely on our contract with you, our legitimate
          interest in a secure service, our legal duties and, where it is needed, your consent.
        </p>
      </>
    ),
  },
  {
    id: 'automated-processing',
    heading: 'Automated processing',
    body: (
      <p>
        Some features analyse a store’s records to group customers, score business health or answer questions.
        Changes that the assistant proposes wait for a person’s approval.
      </p>
    ),
  },
  {
    id: 'who-we-share-with',
    heading: 'Who we share it with',
    body: (
      <ul>
        <li>
          <strong>Providers that work for us</strong>, for hosting, email and AI features.
        </li>
        <li>
          <strong>Payment processors</strong> that a store uses.
        </li>
        <li>
          <strong>Services and apps you connect</strong>, within the access you give them.
        </li>
        <li>
          <strong>Your agency or marketplace operator</strong>, if your store belongs to one.
        </li>
        <li>
          <strong>Authorities</strong>, where the law requires it.
        </li>
      </ul>
    ),
  },
  {
    id: 'transfers',
    heading: "Where it's held, and international transfers",
    body: (
      <p>
        Data may be stored or processed outside the country you live in. Where the law requires safeguards for
        such a transfer, we put them in place first.
      </p>
    ),
  },
  {
    id: 'security',
    heading: 'How we protect it',
    body: (
      <>
        <ul>
          <li>Each store’s records are separated by rules in the database itself.</li>
          <li>Roles limit what each member of a team can see and do.</li>
          <li>Passwords and emailed codes are stored only as hashes.</li>
          <li>Keys to connected services are stored encrypted.</li>
          <li>Sensitive changes ask for a code sent by email.</li>
          <li>Changes are recorded in an activity log.</li>
        </ul>
        <p>If a breach affects your data, we will tell you without undue delay.</p>
      </>
    ),
  },
  {
    id: 'retention',
    heading: 'How long we keep it',
    body: (
      <>
        <LegalTable
          head={['What', 'How long']}
          rows={[
            ['Account details', 'While your account is open'],
            ['Store records', 'While the store exists'],
            [
              'Records you delete',
              'Most are restorable for 90 days; kept beyond that where other records refer to them',
            ],
            ['Financial records', 'As long as the law requires'],
            ['Messages to us', 'As long as needed to deal with them'],
            ['Emailed codes', 'Until they are used, or shortly after they expire'],
          ]}
        />
        <p>When you close your account and ask us to, we delete what we are not required to keep.</p>
      </>
    ),
  },
  {
    id: 'your-rights',
    heading: 'Your rights',
    body: (
      <>
        <p>Depending on where you live, you may have the right to:</p>
        <ul>
          <li>know what we hold about you;</li>
          <li>have it corrected;</li>
          <li>have it deleted;</li>
          <li>restrict its use;</li>
          <li>object to its use;</li>
          <li>receive it in a portable form;</li>
          <li>withdraw your consent.</li>
        </ul>
        <p>
          Write to <MailLink user="privacy" /> to use them. Shoppers should ask the store they bought from
          first. You may also complain to your data protection authority.
        </p>
      </>
    ),
  },
  {
    id: 'marketing',
    heading: 'Marketing, and how to stop it',
    body: (
      <p>
        Service messages, such as sign-in codes and notices, are part of having an account. The emails that
        help you get started are optional, and carry a link to unsubscribe.
      </p>
    ),
  },
  {
    id: 'cookies',
    heading: 'Cookies and similar technologies',
    body: (
      <p>
        Your browser’s storage keeps you signed in and remembers your preferences. A cookie marks the devices
        on which you have signed in, so that strangers who guess at your password can’t lock you out. Where
        web analytics is switched on for this site, it sets cookies to count visits.
      </p>
    ),
  },
  {
    id: 'contact',
    heading: 'How to contact us',
    body: (
      <p>
        Write to {COMPANY} at <MailLink user="privacy" /> about privacy, and at <MailLink user="support" />{' '}
        about anything else.
      </p>
    ),
  },
  {
    id: 'policy-changes',
    heading: 'Changes to this policy',
    body: (
      <p>
        We post changes here with a new effective date, and tell account owners before an important one takes
        effect.
      </p>
    ),
  },
]

/**
 * Takes no props and holds no state. The operator's name appears twice on the page, in the
 * standfirst and in the `contact` section, and both read `COMPANY`, so they cannot drift apart.
 * With no legal name configured, the standfirst opens “Merovant is provided by the operator of
 * this site”, and the contact section says “Write to the operator of this site at”, followed by
 * the privacy mailbox. Wording placed around `COMPANY` therefore has to read well with a proper
 * name and with that phrase.
 */
export default function PrivacyPolicyPage() {
  // The effective date is typed by hand and tied to nothing else. The `policy-changes` section
  // promises a new date with each change, so an edit to the sections calls for an edit here too.
  // The siblings name the other two policies and leave this one out; those pages link back to it
  // as `/privacy`, as does the `your-data` section of the terms, so a new path for this page has
  // to be carried into those places as well.
  return (
    <LegalDocument
      title="Privacy Policy"
      standfirst={
        <>
          Merovant is provided by <strong>{COMPANY}</strong> (“Merovant”, “we”). This policy says what
          personal data we handle, why, and what you can do about it.
        </>
      }
      effectiveDate="27 July 2026"
      sections={PRIVACY_SECTIONS}
      closing={{
        heading: 'Your data, your call',
        body: (
          <p>
            Ask us anything about your data at <MailLink user="privacy" />. The rest of our agreement is in
            the <InlineLink to="/terms">Terms of Service</InlineLink>.
          </p>
        ),
      }}
      siblings={[
        { label: 'Terms of Service', to: '/terms' },
        { label: 'Refund Policy', to: '/refunds' },
      ]}
    />
  )
}
