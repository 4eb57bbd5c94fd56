/*
 * Draws the footer shown under the public pages: the logo and mailboxes, the link columns, and a
 * closing line with the rights notice and a status link. Mailboxes and columns are both plain
 * records turned into rows, and both go through one link component that picks the kind of link
 * from the target. Addresses that depend on the deployment are imported, and an empty one makes
 * its link disappear.
 */
import { Link } from 'react-router'
import {
  COMPANY_LEGAL_NAME,
  contactAddress,
  DOCS_URL,
  mailtoLink,
  STATUS_PAGE_URL,
} from '@/foundation/deployment/platform-addresses'
import { MAILBOXES } from './mailboxes'

/** Headings, and under each the labels with their targets. */
const COLUMNS: Record<string, Record<string, string>> = {
  Product: {
    Features: '/features',
    Marketplaces: '/marketplaces',
    Wholesale: '/wholesale',
    Agencies: '/agencies',
    Quarro: '/quarro',
    Integrations: '/integrations',
    Downloads: '/downloads',
  },
  Resources: {
    FAQ: '/faq',
    Support: '/support',
    Docs: DOCS_URL,
    Status: STATUS_PAGE_URL,
    Changelog: DOCS_URL,
  },
  Company: { Contact: '/contact', 'Email us': mailtoLink('support') },
  Legal: { Privacy: '/privacy', Terms: '/terms', Refunds: '/refunds' },
}

/**
 * Chooses by the form of the target. An empty one renders nothing, so a column may list an address
 * that a deployment leaves unset. Record keys serve as React keys in the columns, which is why a
 * label can occur only once under a heading.
 */
function FooterLink({ label, target }: { label: string; target: string }) {
  if (!target) return null
  // A leading slash means a page of this app, so the router handles it without reloading the
  // document.
  if (target.startsWith('/'))
    return (
      <Link className="mv-footer-link" to={target}>
        {label}
      </Link>
    )
  // A mail link opens the mail program, so it gets no new tab; other outside targets do, with
  // noopener to keep the opened page from reaching this window.
  const newTab = target.startsWith('mailto:') ? {} : { target: '_blank', rel: 'noopener' }
  return (
    <a className="mv-footer-link" href={target} {...newTab}>
      {label}
    </a>
  )
}

/**
 * The legal name loses one final period because the sentence adds its own: "Example Inc." would
 * otherwise end in two. An empty name falls back to the brand. The year is read at render time.
 */
export function MarketingFooter() {
  return (
    <footer className="mv-footer">
      <div className="lp-container">
        <div className="mv-footer-grid">
          <div>
            <img src="/branding/mv-long-blue.png" alt="Merovant" className="h-6" loading="lazy" />
            <p className="lp-small mt-4 mb-6 max-w-64">
              Run your whole store on one platform, and sell it anywhere in the world.
            </p>
            {Object.entries(MAILBOXES).map(([mailbox, caption]) => (
              <div key={mailbox} className="mt-2">
                <div className="-mb-1 text-(--lp-ink-3) text-xs">{caption}</div>
                <FooterLink label={contactAddress(mailbox)} target={mailtoLink(mailbox)} />
              </div>
            ))}
          </div>
          {Object.entries(COLUMNS).map(([heading, links]) => (
            <nav key={heading} aria-label={heading}>
              <h2 className="lp-index mb-3 uppercase tracking-[0.12em]">{heading}</h2>
              {Object.entries(links).map(([label, target]) => (
                <FooterLink key={label} label={label} target={target} />
              ))}
            </nav>
          ))}
        </div>
        <div className="mv-footer-rights">
          <span>
            © {new Date().getFullYear()} {(COMPANY_LEGAL_NAME || 'Merovant').replace(/\.$/, '')}. All rights
            reserved.
          </span>
          {STATUS_PAGE_URL && (
            <a className="mv-footer-link gap-2" href={STATUS_PAGE_URL} target="_blank" rel="noopener">
              <span className="lp-pill-dot" /> All systems operational
            </a>
          )}
        </div>
      </div>
    </footer>
  )
}
