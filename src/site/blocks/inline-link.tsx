import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { contactAddress, mailtoLink } from '@/foundation/deployment/platform-addresses'

/** A link in running text. An outside address opens in a new tab; one that isn't configured leaves plain text. */
export function InlineLink({ to, children }: { to: string; children: ReactNode }) {
  if (!to) return children
  if (to.startsWith('/'))
    return (
      <Link to={to} className="lp-link">
        {children}
      </Link>
    )
  const newTab = !to.startsWith('mailto:') && { target: '_blank', rel: 'noopener noreferrer' }
  return (
    <a href={to} className="lp-link" {...newTab}>
      {children}
    </a>
  )
}

export function MailLink({ user }: { user: string }) {
  return <InlineLink to={mailtoLink(user)}>{contactAddress(user)}</InlineLink>
}
